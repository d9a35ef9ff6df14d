import { apiService } from "@/api";
import { refusalCode } from "@/api/errors";
import { isUnanswered } from "@/api/undecided";
import { currentUserNumber, requireCurrentUser } from "@/core/account";
import { withDeadline } from "@/core/async/deadline";
import { tolerate } from "@/core/debugLog";
import { prefs } from "@/core/prefs";
import { storedPrefs } from "@/core/prefs/owners";
import { dbService } from "@/db";
import { assertSignedIn } from "@/messaging/friends/store";
import { emitUserActionChanged } from "@/messaging/friends/userActions";
import { deleteAllLogs } from "@/services/callLogs/deletion";
import { purgeBackupsOf } from "@/services/erasing/erase";
import {
  accountDeletedEmitter,
  deleteAllChatsFromServer,
} from "@/services/retention/deletedAccount";
import { emitGroupReversePinTrigger } from "@/services/security/reversePin";
import { removeForGood } from "@/services/session/owedRemovals";
import { deleteRememberedAccount } from "@/services/session/rememberedList";
import { InitSocket } from "@/transport";

const CONNECTION_WAIT_MS = 5000;

/** All of it is said and done in the name of whoever is signed in. */
async function sayFarewell(account: string): Promise<void> {
  // A start that goes on with a deletion is still held offline, and no event would bring a
  // connection.
  const connected = withDeadline(
    InitSocket({ isFarewell: true }),
    CONNECTION_WAIT_MS,
    "The connection",
  );
  await tolerate("Connecting for the last time", connected);
  assertSignedIn(account);
  emitGroupReversePinTrigger();
  await Promise.all([
    tolerate("Telling the friends", accountDeletedEmitter()),
    tolerate("Announcing the deletion", emitUserActionChanged({ isAccountDeleted: true })),
  ]);
  assertSignedIn(account);
  await Promise.all([
    tolerate("Deleting the calls", deleteAllLogs({ isAccountClosed: true })),
    tolerate("Deleting the server's chats", deleteAllChatsFromServer()),
  ]);
}

async function takeLeave(account: string): Promise<void> {
  await tolerate("Noting the removal", prefs.REMOVAL_OWED.of(account).save(true));
  if (currentUserNumber() === account) {
    void purgeBackupsOf(account, "account terminated", { keepSettings: false });
    await tolerate("Taking leave", sayFarewell(account));
  }
  await Promise.all([
    deleteRememberedAccount(account),
    // The account is gone, so there is nothing left to guess at.
    tolerate("Forgetting the wrong PINs", dbService.deleteLockedAccount(account, "pin")),
    tolerate("Forgetting the wrong passwords", dbService.deleteLockedAccount(account, "password")),
  ]);
  await removeForGood(account);
}

/** Rejects, with nobody told and nothing erased, unless the server has closed the account. */
export async function deleteAccount(): Promise<void> {
  const account = requireCurrentUser();
  const asked = prefs.DELETION_ASKED.of(account);
  await tolerate("Noting the request", asked.save(true));
  // The server closes whoever is signed in, for the stored password.
  assertSignedIn(account);
  try {
    await apiService.deactivate();
  } catch (error) {
    const hasLeft = currentUserNumber() !== account;
    // An account that has left hears no answer.
    if (hasLeft && (await finishAskedDeletion(account))) return;
    // Somebody may have entered a decoy PIN since it was sent.
    if (!hasLeft && !isUnanswered(error)) asked.remove();
    throw error;
  }
  await takeLeave(account);
}

/**
 * For a deletion whose answer was lost. Resolves with whether the server had closed the account,
 * which is off this phone then.
 */
export async function finishAskedDeletion(account: string): Promise<boolean> {
  const asked = prefs.DELETION_ASKED.of(account);
  if (!asked.get()) return false;
  const reply = await apiService.checkNumV2({ userNumber: account });
  if (reply.status === "ok") asked.remove();
  else if (refusalCode(reply.data) === "user_not_found") {
    await takeLeave(account);
    return true;
  }
  return false;
}

/** At every start, as soon as the server can be asked. */
export async function finishAskedDeletions(): Promise<void> {
  for (const { account } of storedPrefs.claimsOf("DELETION_ASKED")) {
    if (account) await finishAskedDeletion(account);
  }
}
