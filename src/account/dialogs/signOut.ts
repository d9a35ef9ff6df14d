import { requireCurrentUser } from "@/core/account";
import { isConcealing } from "@/core/appLock";
import { askModal } from "@/core/modals";
import { deleteRememberedAccount } from "@/services/session/rememberedList";
import { signoutProcess } from "@/services/session/signOut";
import { isHeldByCall } from "./heldByCall";

export function openSignOutModal(): void {
  if (!isHeldByCall("CANT_SIGNOUT_DURING_CALL")) void askModal("SignoutModal", "callBack", {});
}

/**
 * The chats stay either way; `remember` decides whether the account is offered again. A linked device keeps nothing. Behind
 * a decoy that only seems so, since nobody has proved anything.
 */
export async function signOut(remember: boolean): Promise<void> {
  if (!remember) await deleteRememberedAccount(requireCurrentUser());
  await signoutProcess({
    showLastUser: remember,
    offersOthers: !isConcealing(),
    staysLinked: isConcealing(),
  });
}
