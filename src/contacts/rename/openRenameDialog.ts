import { emitModalData } from "@/core/modals";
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
  emitModalData("UserDetailModal", true, {
    otherUser,
    callback({ data }) {
      emitModalData("UserDetailModal", false);
      if (data) onRenamed?.(data);
    },
  });
}
