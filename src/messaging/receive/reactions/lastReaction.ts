import { dbService } from "@/db";
import { EMsgTypes } from "@/wire/enums";
import type { MessageDraft, MessageRecord } from "@/wire/records/message";

/** A reaction to an own message becomes its chat's preview, until it is taken back (no `emoji`). */
export async function setChatLastReactionMessage(
  message: MessageDraft,
  { target, emoji }: { target: MessageRecord; emoji: string | undefined },
): Promise<void> {
  const { conversationId: chatId, isMessageFor: account } = target;
  if (emoji) {
    if (!target.isMine) return;
    const metaData = { ...message.metaData, reactedMessageId: target.created };
    await dbService.addMessage({ ...message, content: emoji, metaData }, { account });
  } else {
    const last = dbService.getLastMessageForChatInPreferences(chatId, account);
    const isShown = last?.type === EMsgTypes.reaction && last.user === message.user;
    if (!isShown || last.metaData.reactedMessageId !== target.created) return;
    await dbService.deleteMessagebyCreated(last);
    await dbService.setLastMessageOnMessageDelete(chatId, account);
  }
}
