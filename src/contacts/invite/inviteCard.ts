import type { ReferralRecord } from "@/wire/records/account";

/** Who shared a link. */
export interface ShareRecord {
  userNumber: string;
  userName: string;
  isFromQrScreen?: boolean;
  /** Asks before it adds the person. */
  asksFirst?: boolean;
}

export type InviteAnswer = { status: "OK"; data?: { openChat?: boolean } } | { status: "NOT_NOW" };

export interface InviteCardProps {
  params: ShareRecord & { otherUser: ReferralRecord };
  /** A scanned code asks first; a link from outside only tells that the contact was added. */
  isFromQrScreen: boolean;
  onPress(answer: InviteAnswer): void;
  closeModalCallback(): void;
  /** Opens the new chat. Only for a link from outside. */
  okCallback?(): void;
}

declare module "@/core/modals" {
  interface ModalProps {
    ReqMsgPopup: InviteCardProps;
  }
}
