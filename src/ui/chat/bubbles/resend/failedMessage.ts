import { actionSheetshow } from "@/core/commands";
import { hasFailedHere } from "@/core/media/failedHere";
import { askModal } from "@/core/modals";
import { type TextKey, translateText } from "@/core/texts";
import { dbService } from "@/db";
import { deleteFilesForMessages } from "@/messaging/files/localFiles";
import { showKeyChangeAlert } from "@/messaging/keys/prompt";
import { betweenMessages } from "@/messaging/outbox/queue";
import { discard } from "@/messaging/send/erase";
import type { MessageRecord } from "@/wire/records/message";
import { hasUploadFailed, mayHaveLeft, waitsForConnection } from "../../message/deliveryMarks";
import { deletemessage } from "../../session/erase";
import type { ChatSession } from "../../session/types";

export type ResendAnswer = "resend" | "discard" | "goBack";

declare module "@/core/modals" {
  interface ModalProps {
    groupResendListModal: { message: MessageRecord; callBack?(answer: ResendAnswer): void };
  }
}

const ANSWERS: Readonly<Record<string, ResendAnswer>> = {
  RESEND: "resend",
  TRY_AGAIN: "resend",
  DISCARD: "discard",
};

function showSheet(title: TextKey, choices: readonly TextKey[]): Promise<string> {
  return new Promise((resolve) => {
    actionSheetshow({
      isOpen: true,
      titleText: translateText(title),
      options: [...choices, "CLOSE" as const].map((key) => ({ text: translateText(key) })),
      cancelButtonIndex: choices.length,
      destructiveButtonIndex: choices.indexOf("DISCARD"),
      buttonIndex: (index) => resolve(choices[index] ?? "CLOSE"),
      onActionSheetClose: () => resolve("CLOSE"),
    });
  });
}

function showChoices(message: MessageRecord, awaited: TextKey): Promise<string> {
  const { isMediaDeliveryFailed, isMsgSent } = message;
  if (waitsForConnection(message, hasFailedHere(message))) {
    return showSheet(awaited, ["DISCARD"]);
  }
  if (hasUploadFailed(message)) return showSheet("FILE_NOT_SENT", ["TRY_AGAIN", "DISCARD"]);
  // Only a phone that had no key for the message reports this.
  if (isMediaDeliveryFailed) return showKeyChangeAlert();
  return isMsgSent
    ? showSheet("MESSAGE_DELIVERY_EXPIRED", ["RESEND", "DISCARD", "MORE_INFO"])
    : showSheet("MESSAGE_REFUSED", ["TRY_AGAIN", "DISCARD"]);
}

/**
 * Asks what is to become of an own message that didn't arrive. Going back answers nothing. `awaited` says what a message
 * waits for that will go by itself.
 */
export async function askAboutFailed(
  message: MessageRecord,
  awaited: TextKey,
  onAnswer: (answer: ResendAnswer) => void,
): Promise<void> {
  const choice = await showChoices(message, awaited);
  if (choice !== "MORE_INFO") return onAnswer(ANSWERS[choice] ?? "goBack");
  const answer = await askModal("groupResendListModal", "callBack", { message });
  if (answer) onAnswer(answer);
}

/** Asks whether to cancel, after a press on the ring of a file that is on its way out. */
export async function askToCancel(session: ChatSession, message: MessageRecord): Promise<void> {
  const choice = await showSheet("CANCEL_SENDING_QUESTION", ["DISCARD"]);
  if (choice === "DISCARD") await discardOrErase(session, message);
}

/** Who discards a message too late is asked whether to erase it, for the partner as well. */
export async function discardOrErase(session: ChatSession, message: MessageRecord): Promise<void> {
  if (!(await discardMessage(message))) await deletemessage(session, [message]);
}

/** Discards a message, unless it has gone by itself meanwhile: then the partner has it. Tells whether it did. */
export async function discardMessage(message: MessageRecord): Promise<boolean> {
  const { conversationId, created, isMessageFor } = message;
  const route = { account: isMessageFor, chatId: conversationId };
  const isDiscarded = await betweenMessages(route, async () => {
    const known = await dbService.getMessagebyCreated(message, isMessageFor);
    if (known && mayHaveLeft(known)) return false;
    await discard(route, [created]);
    return true;
  });
  if (!isDiscarded) return false;
  await dbService.setLastMessageOnMessageDelete(conversationId);
  await deleteFilesForMessages([message]);
  return true;
}
