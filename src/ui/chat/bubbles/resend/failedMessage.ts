import { actionSheetshow } from "@/core/commands";
import { deleteMessageFiles } from "@/core/mediaFiles";
import { EAllModals, emitModalData } from "@/core/modals";
import { translateText } from "@/core/texts";
import { dbService } from "@/db";
import { refreshChatAfterDelete } from "@/messaging/chats/updates";
import { showKeyChangeAlert } from "@/messaging/keys/prompt";
import { emitDeleteForMeMessageArray } from "@/messaging/send/notices";
import type { MessageRecord } from "@/wire/records/message";

export type ResendAnswer = "resend" | "discard" | "goBack";

declare module "@/core/modals" {
  interface ModalProps {
    groupResendListModal: { message: MessageRecord; callBack?(answer: ResendAnswer): void };
  }
}

const OPTIONS = ["RESEND", "DISCARD", "MORE_INFO", "CLOSE"] as const;
const ANSWERS: Readonly<Record<string, ResendAnswer>> = {
  RESEND: "resend",
  TRY_AGAIN: "resend",
  DISCARD: "discard",
};

function showExpiredSheet(): Promise<string> {
  return new Promise((resolve) => {
    actionSheetshow({
      isOpen: true,
      titleText: translateText("MESSAGE_DELIVERY_EXPIRED"),
      options: OPTIONS.map((key) => ({ text: translateText(key) })),
      cancelButtonIndex: OPTIONS.indexOf("CLOSE"),
      destructiveButtonIndex: OPTIONS.indexOf("DISCARD"),
      buttonIndex: (index) => resolve(OPTIONS[index] ?? "CLOSE"),
      onActionSheetClose: () => resolve("CLOSE"),
    });
  });
}

/** Asks what is to become of an own message that didn't arrive. Going back answers nothing. */
export async function askAboutFailed(
  message: MessageRecord,
  onAnswer: (answer: ResendAnswer) => void,
): Promise<void> {
  const choice = await (message.isMediaDeliveryFailed ? showExpiredSheet() : showKeyChangeAlert());
  if (choice !== "MORE_INFO") return onAnswer(ANSWERS[choice] ?? "goBack");
  emitModalData(EAllModals.groupResendListModal, true, {
    message,
    callBack(answer) {
      emitModalData(EAllModals.groupResendListModal, false);
      onAnswer(answer);
    },
  });
}

/** The partner never had it, so only the account's other devices are told. */
export async function discardMessage(message: MessageRecord): Promise<void> {
  const { conversationId, created, isMessageFor } = message;
  emitDeleteForMeMessageArray(isMessageFor, [created], conversationId);
  await dbService.getAnddeleteMessagesByArrayIds(conversationId, [created]);
  await refreshChatAfterDelete(conversationId);
  await deleteMessageFiles([message]);
}
