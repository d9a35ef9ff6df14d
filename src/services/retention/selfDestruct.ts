import { apiService } from "@/api";
import { currentUserNumber } from "@/core/account";
import { plainAlerts } from "@/core/alerts";
import { withDeadline } from "@/core/async/deadline";
import { createKeyedQueue } from "@/core/async/serial";
import { setSelfDestructionTime } from "@/core/corvel/accountSettings";
import { tolerate } from "@/core/debugLog";
import { prefs } from "@/core/prefs";
import { removeSecretsOfAccount } from "@/core/prefs/owners";
import { translateText } from "@/core/texts";
import { dbService } from "@/db";
import { maskedNumber } from "@/wire/numbers";
import { chosenSeconds, overdueSeconds } from "../erasing/deadline";
import {
  chatsErased,
  eraseForSelfDestruct,
  erasePeopleOf,
  finishOwedErasures,
  noteErasureOwed,
  purgeOwnBackupsOf,
} from "../erasing/erase";
import { finishReversePin, judgeCutShort } from "../security/reversePin";
import { finishOwedRemovals } from "../session/owedRemovals";
import { removeAccount } from "../session/removeAccount";
import { signoutProcess } from "../session/signOut";
import { askBeforeErasing } from "./askBeforeErasing";
import { accountsHere, purgeMessages } from "./purge";
import { wasDue } from "./wasDue";

/** Somebody waits before the start page. */
const BACKUP_WAIT_MS = 15_000;
const ORDERS_WAIT_MS = 10_000;

async function selfDestruct(durationSeconds: number, account: string): Promise<void> {
  const isOwn = account === currentUserNumber();
  // Done first: the erasure takes the friends, who may still have to be told.
  if (isOwn) await finishReversePin();
  // Once begun it goes on at the next start, though a line on which nobody answers then leaves the time in doubt.
  await noteErasureOwed(account, "people");
  const dueFrom = prefs.SELF_DESTRUCTION_TIME.of(account).get();
  const purged = purgeOwnBackupsOf(account, "self destruct", dueFrom);
  await eraseForSelfDestruct(account);
  if (isOwn) {
    // The server lets only the signed-in account at its backup, and nobody may ever sign in again.
    const done = withDeadline(purged, BACKUP_WAIT_MS, "Purging the backups");
    await tolerate("Waiting for the backups to go", done);
    // The rule is the owner's own, whoever has started the phone. But the line may have come back only now, and the
    // phone's clock have been set ahead.
    const takesOthers = (await wasDue(account, dueFrom)) === true;
    await signoutProcess({ account, takesOthers });
  } else prefs.SELF_DESTRUCTION_EXECUTED.of(account).set(true);

  // Set only now, so that a self-destruct that was cut short is still overdue at the next start. A
  // linked device has forgotten the account and its rule.
  if (chosenSeconds(account)) setSelfDestructionTime(durationSeconds, account);
  if (isOwn) {
    // Whoever has found the phone reads it, and the lock didn't tell him the whole number either.
    plainAlerts.show(translateText("SELF_DESTRUCT_SUCCESS_ALERT", maskedNumber(account)));
  }
}

/** Erases the account's chats, calls and friends, and sets its next deadline. Never rejects. */
export function applySelfDestruct(durationSeconds: number, account: string): Promise<void> {
  return tolerate("The self-destruct", selfDestruct(durationSeconds, account));
}

async function eraseOverdue(accounts: readonly string[]): Promise<void> {
  const overdue = accounts.filter((account) => overdueSeconds(account));
  const time = overdue.length > 0 && (await askBeforeErasing(overdue));
  if (!time) return;
  for (const account of overdue) {
    // The answer may have ended the rule.
    const seconds = overdueSeconds(account, time);
    if (seconds) await applySelfDestruct(seconds, account);
  }
}

/** Signing an account out begins another start, while the erasures of the first go on. */
const inTurn = createKeyedQueue();

/**
 * Anybody who signs in to the account or links the device waits for this, or what comes with the
 * account would be erased too. The start may not have come to the owed erasures yet.
 */
export function erasuresEnded(account: string): Promise<void> {
  return inTurn("erasures", async () => {
    await finishOwedErasures();
    await chatsErased(account);
    await finishOwedRemovals();
    await dbService.reopenAccount(account);
  });
}

/** For an erasure from elsewhere, so that the above waits for it too. Never rejects. */
export const eraseInTurn = (what: string, erase: () => Promise<unknown>): Promise<unknown> =>
  tolerate(what, inTurn("erasures", erase));

/** At every start, before anything of the signed-in account is shown. Never rejects. */
export function eraseBeforeShowing(): Promise<void> {
  return inTurn("erasures", async () => {
    // The account has moved, and a kill has cut short the sign-out that was to take its secrets along.
    const account = currentUserNumber();
    if (prefs.SECRETS_OWED.of(account).get()) {
      await signoutProcess({ account, isDeleteData: true, isDeviceChange: true });
    }
    await judgeCutShort();
    await finishOwedErasures();
    await eraseOverdue([currentUserNumber()]);
  });
}

/**
 * An account that was signed out here is still erased when its owner, who has it on another phone, says so there. Whoever
 * signs in to it meanwhile waits for its turn, and the server has taken the order back by then.
 */
async function eraseWhatIsOrdered(accounts: readonly string[]): Promise<void> {
  if (accounts.length === 0) return;
  const asked = withDeadline(apiService.orderedErasures(accounts), ORDERS_WAIT_MS, "The orders");
  const ordered = (await asked).data.filter((account) => accounts.includes(account));
  if (ordered.length === 0) return;
  for (const account of ordered) {
    const wasLinked = prefs.IS_LINKED_DEVICE.of(account).get();
    await noteErasureOwed(account, "secrets");
    await tolerate("Forgetting the account's secrets", removeSecretsOfAccount(account));
    await erasePeopleOf(account);
    // A device that is no longer linked keeps nothing.
    if (wasLinked) await removeAccount(account);
  }
  await apiService.orderedErasures(ordered, true);
}

const othersHere = async () =>
  (await accountsHere()).filter((account) => account !== currentUserNumber());

/**
 * Whenever the phone has connected: the server tells only whoever is signed in to the account in question. Never
 * rejects.
 */
export const followOrders = (): Promise<unknown> =>
  eraseInTurn("Erasing what is ordered", async () => eraseWhatIsOrdered(await othersHere()));

/**
 * At every start, behind its first screen: both rules, for every account here. The signed-in one may
 * be on screen by now, so its own self-destruct was due before. Never rejects.
 */
export async function executeSelfDestructProcedure(): Promise<void> {
  await inTurn("erasures", async () => {
    if (!currentUserNumber()) await finishOwedErasures();
    const others = await othersHere();
    await tolerate("Erasing what is ordered", eraseWhatIsOrdered(others));
    await eraseOverdue(others);
  });
  await purgeMessages();
}
