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
 * The rule may have been given up on another device since, and this phone's clock may be wrong.
 * Without an answer both hold.
 */
function askServer(): Promise<unknown> {
  const asked = withDeadline(followServer(), ANSWER_WAIT_MS, "The server's settings");
  return tolerate("Asking before a self-destruct", asked);
}

/**
 * At every start, before anything is shown: both rules, for every account here. While one is signed
 * in, the purge waits until the server has been asked. Never rejects.
 */
export async function executeSelfDestructProcedure(): Promise<void> {
  await finishOwedErasures();
  const accounts = await accountsHere();
  if (currentUserNumber() && accounts.some(overdueSeconds)) await askServer();
  for (const account of accounts) {
    const seconds = overdueSeconds(account);
    if (seconds) await applySelfDestruct(seconds, account);
  }
  if (!currentUserNumber()) await purgeMessages();
}
