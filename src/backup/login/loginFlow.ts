import { DeadlineError, withDeadline } from "@/core/async/deadline";
import { watchAccount } from "@/core/async/lateReplies";
import { createSharedRuns } from "@/core/async/serial";
import { inBackground, logFailure, tolerate } from "@/core/debugLog";
import { backupPrefs } from "@/core/prefs/backupPrefs";
import { backupAccount, isLeftToPhone } from "../account";
import { finishPurgeOf } from "../purge/purge";
import { forgetKilledRestore, shouldOfferRestore } from "../restore/sequence";
import { RestoreOfferStore } from "../state/offerStore";
import { applyLoginBackupSettings, type LoginBackupAnswer } from "./settings";

const DECISION_DEADLINE_MS = 15_000;

/**
 * Resolves with whether there is something to offer. Only once that is noted, or there is nothing, is the sign-in settled:
 * else the next start asks again, and not only when the next backup is due.
 */
async function isWorthAsking(): Promise<boolean> {
  const account = backupAccount();
  const isSameAccount = watchAccount();
  const isOffered = !(await finishPurgeOf(account)) && (await shouldOfferRestore());
  if (isOffered === undefined || !isSameAccount()) return false;
  // Noted before its page has opened: an app that is killed until then asks again.
  if (isOffered) {
    await tolerate("Noting an offer", RestoreOfferStore.note(account));
    await forgetKilledRestore(account);
  }
  backupPrefs.isLoginSettled.of(account).set(true);
  return isOffered;
}

/** An offer that comes too late to stop the sign-in is made over the chats. */
async function keepLateOffer(asked: Promise<boolean>): Promise<void> {
  const isSameAccount = watchAccount();
  if ((await asked) && isSameAccount()) RestoreOfferStore.remember({ routeName: "messages" });
}

async function shouldGateForRestore({
  reachable,
  serverEnabled,
}: LoginBackupAnswer): Promise<boolean> {
  if (!reachable || !serverEnabled) return false;
  const asked = isWorthAsking();
  try {
    return await withDeadline(asked, DECISION_DEADLINE_MS, "Looking for a backup");
  } catch (error) {
    if (error instanceof DeadlineError) inBackground("Looking for a backup", keepLateOffer(asked));
    else logFailure("Looking for a backup", error);
    return false;
  }
}

async function decide(account: string): Promise<boolean> {
  const answer = await applyLoginBackupSettings(account);
  backupPrefs.isLoginSettled.of(account).set(answer.reachable && !answer.serverEnabled);
  return shouldGateForRestore(answer);
}

const decisions = createSharedRuns<boolean>();

/**
 * Takes over the server's backup settings, and resolves with whether the sign-in stops at the offer to
 * restore. It never keeps the person waiting for long, and never rejects.
 */
export async function stopsForRestore(): Promise<boolean> {
  const account = backupAccount();
  return !isLeftToPhone(account) && decisions(account, () => decide(account));
}

/** For a sign-in that the backup server didn't answer: the offer is made over the chats. */
export async function settleLogin(): Promise<void> {
  const account = backupAccount();
  if (!account || backupPrefs.isLoginSettled.of(account).get()) return;
  await keepLateOffer(stopsForRestore());
}
