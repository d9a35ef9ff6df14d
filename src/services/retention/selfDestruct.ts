import { currentUserNumber } from "@/core/account";
import { alertService } from "@/core/alerts";
import { withDeadline } from "@/core/async/deadline";
import { getAccurateTime } from "@/core/clock";
import { setSelfDestructionTime } from "@/core/corvel/accountSettings";
import { globalState } from "@/core/globalState";
import { prefs } from "@/core/prefs";
import { translateText } from "@/core/texts";
import { dbService } from "@/db";
import { formatNumber } from "@/wire/numbers";
import { clearImageCacheAndroid } from "../files/cleanUp";
import { followServer } from "../session/serverCopy";
import { signoutProcess } from "../session/signOut";
import { tolerate } from "../session/tolerate";
import { finishOwedErasures, purgeOwnBackupsOf } from "./erase";
import { accountsHere, purgeMessages } from "./purge";
import { isTimeKnown } from "./time";

/** The start waits for it. */
const ANSWER_WAIT_MS = 10_000;

async function selfDestruct(durationSeconds: number, account: string): Promise<void> {
  purgeOwnBackupsOf(account, "self destruct");
  await dbService.deleteDataForSelfDestruct(account);
  await clearImageCacheAndroid();
  // Only now, so that a wipe which was cut short is still overdue at the next start.
  setSelfDestructionTime(durationSeconds, account);

  if (account === currentUserNumber()) {
    await signoutProcess();
    alertService.show(translateText("SELF_DESTRUCT_SUCCESS_ALERT", formatNumber(account)));
  } else {
    prefs.SELF_DESTRUCTION_EXECUTED.of(account).set(true);
  }
}

/** Erases the account's chats, calls and friends, and sets its next deadline. Never rejects. */
export function applySelfDestruct(durationSeconds: number, account: string): Promise<void> {
  return tolerate("The self-destruct", selfDestruct(durationSeconds, account));
}

function chosenSeconds(account: string): number | undefined {
  const id = prefs.SELF_DESTRUCTION_ID.of(account).get();
  return globalState.selfDestructDurations[id]?.durationSeconds;
}

/**
 * Due whenever the person is there, and not only at a start: a window may stay open for weeks, and
 * the next start would erase what was in use every day.
 */
export function postponeSelfDestruct(): void {
  const seconds = chosenSeconds(currentUserNumber());
  if (seconds) setSelfDestructionTime(seconds);
}

/** Nothing unless the account's deadline has passed. */
function overdueSeconds(account: string): number | undefined {
  const isOverdue = prefs.SELF_DESTRUCTION_TIME.of(account).get() < getAccurateTime();
  return isOverdue ? chosenSeconds(account) : undefined;
}

/**
 * Resolves with whether the time is known. The rule may have been given up on another device since;
 * without an answer it holds.
 */
async function askServer(): Promise<boolean> {
  const rules = currentUserNumber() ? followServer() : Promise.resolve();
  const asked = withDeadline(rules, ANSWER_WAIT_MS, "The server's settings");
  const [isKnown] = await Promise.all([
    isTimeKnown(),
    tolerate("Asking before a self-destruct", asked),
  ]);
  return isKnown;
}

async function eraseOverdue(accounts: readonly string[]): Promise<void> {
  if (!accounts.some(overdueSeconds) || !(await askServer())) return;
  // The answer may have set the clock, or ended the rule.
  for (const account of accounts) {
    const seconds = overdueSeconds(account);
    if (seconds) await applySelfDestruct(seconds, account);
  }
}

/**
 * At every start, before anything is shown: both rules, for every account here. While one is signed
 * in, the purge waits until the server has been asked. Never rejects.
 */
export async function executeSelfDestructProcedure(): Promise<void> {
  await finishOwedErasures();
  await eraseOverdue(await accountsHere());
  if (!currentUserNumber()) await purgeMessages();
}
