import { apiService } from "@/api";
import { requireCurrentUser } from "@/core/account";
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

/** Rejects, with nobody told and nothing erased, unless the server has closed the account. */
export async function deleteAccount(): Promise<void> {
  const account = requireCurrentUser();
  await apiService.deactivate();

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
  await signoutProcess({ isDeleteData: true, skipServerLogout: true });
  // It is on no list any more, so nobody could remove its contacts and keys later.
  await tolerate("Removing the account", removeAccount(account));
}
