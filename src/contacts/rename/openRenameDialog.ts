/*
 * Opens the rename dialog and passes a successful result on to the caller. The dialog answers
 * through `callback`, which closes it and calls `onRenamed` only when there is data.
 */
import { emitLocalEvent } from "@/core/events";
import { emitModalData, modalUpdates } from "@/core/modals";
import type { FriendProfile } from "@/wire/records/friend";

export type RenameResult =
  { status: "USER_UPDATE"; data: FriendProfile } | { status: "ERROR"; data: null };

declare module "@/core/modals" {
  interface ModalProps {
    UserDetailModal: {
      otherUser: Pick<FriendProfile, "userNumber" | "userName">;
      /** Closes the dialog, whatever the result. */
      callback(result: RenameResult): void;
    };
  }
}

export function openRenameDialog(
  otherUser: Pick<FriendProfile, "userNumber" | "userName">,
  onRenamed?: (friend: FriendProfile) => void,
): void {
  let isOpen = true;
  function callback({ data }: RenameResult): void {
    // By the end of a save the dialog may be another person's.
    if (isOpen) emitModalData("UserDetailModal", false);
    // Runs even if the dialog has gone in the meantime, since the server has taken the new name
    // all the same.
    if (data) onRenamed?.(data);
  }
  emitLocalEvent(modalUpdates, {
    modalName: "UserDetailModal",
    showHide: true,
    props: { otherUser, callback },
    onGone() {
      isOpen = false;
    },
  });
}
