import { dbService } from "@/db";
import type { MessageDraft, MessageRecord } from "@/wire/records/message";

/** A reaction to an own message becomes its chat's preview, until it is changed or taken back (no `emoji`). */
export async function setChatLastReactionMessage(
  message: MessageDraft & { user: string },
  { target, emoji }: { target: MessageRecord; emoji: string | undefined },
): Promise<void> {
  const { conversationId: chatId, isMessageFor: account } = target;
  if (!target.isMine) return;
  await dbService.forgetOtherReactions(target, message, account);
  if (emoji) {
    const metaData = { ...message.metaData, reactedMessageId: target.created };
    await dbService.addMessage({ ...message, content: emoji, metaData }, { account });
  } else {
    await dbService.setLastMessageOnMessageDelete(chatId, account);
  }
}
