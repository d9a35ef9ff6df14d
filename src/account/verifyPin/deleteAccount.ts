import { apiService } from "@/api";
import { currentUserNumber, requireCurrentUser } from "@/core/account";
import { prefs } from "@/core/prefs";
import { storedPrefs } from "@/core/prefs/owners";
import { emitUserActionChanged } from "@/messaging/friends/rooms";
import { deleteAllLogs } from "@/services/retention/callLogs";
import {
  accountDeletedEmitter,
  deleteAllChatsFromServer,
} from "@/services/retention/deletedAccount";
import { purgeBackupsOf } from "@/services/retention/erase";
import { emitGroupReversePinTrigger } from "@/services/security/reversePin";
import { deleteRememberedAccount } from "@/services/session/rememberedList";
import { signoutProcess } from "@/services/session/signOut";
import { tolerate } from "@/services/session/tolerate";
import { removeAccount } from "../dialogs/removeAccount";

/** Last of all the entry on the list of accounts goes, and with it the note that this is owed. */
async function removeForGood(account: string): Promise<void> {
  if (currentUserNumber() === account) {
    await signoutProcess({ isDeleteData: true, skipServerLogout: true });
  }
  await tolerate("Removing the account", removeAccount(account));
}

/** Rejects, with nobody told and nothing erased, unless the server has closed the account. */
export async function deleteAccount(): Promise<void> {
  const account = requireCurrentUser();
  await apiService.deactivate();
  await tolerate("Noting the removal", prefs.REMOVAL_OWED.of(account).save(true));

  purgeBackupsOf(account, "account terminated");
  emitGroupReversePinTrigger();
  await Promise.all([
    tolerate("Telling the friends", accountDeletedEmitter()),
    tolerate("Announcing the deletion", emitUserActionChanged({ isAccountDeleted: true })),
  ]);
  await Promise.all([
    tolerate("Deleting the calls", deleteAllLogs({ isAccountClosed: true })),
    tolerate("Deleting the server's chats", deleteAllChatsFromServer()),
    deleteRememberedAccount(account),
  ]);
  await removeForGood(account);
}

/** At every start, before anything is shown: for an app that was killed amid the above. */
export async function finishOwedRemovals(): Promise<void> {
  for (const { name, account } of storedPrefs.claims()) {
    if (name === "REMOVAL_OWED" && account) await removeForGood(account);
  }
}
