import { EAllModals, emitModalData } from "@/core/modals";
import type { ChatDetails } from "@/wire/records/conversation";
import type { FriendProfile } from "@/wire/records/friend";
import { partnerOf } from "../session/peer";
import type { ChatSession } from "../session/types";

declare module "@/core/modals" {
  interface ModalProps {
    ShareContactModal: {
      /** Closes the picker. It is given the contact, when one was to be picked and has been. */
      callback(contact?: FriendProfile): void;
    } & (
      | { shareThisContact: false; shareLink?: false; contactInfo: FriendProfile | undefined }
      | { shareThisContact: true; shareLink?: false; contactInfo: FriendProfile }
      | { shareThisContact: true; shareLink: true; contactInfo: ChatDetails }
    );
  }
}

const close = () => emitModalData(EAllModals.ShareContactModal, false);

/** Asks whose card to send. The card then waits in the chat's footer. */
export function pickContactFor(session: ChatSession): void {
  emitModalData(EAllModals.ShareContactModal, true, {
    shareThisContact: false,
    contactInfo: partnerOf(session.get()),
    callback(contact) {
      close();
      if (contact) session.set({ pendingContact: contact });
    },
  });
}
