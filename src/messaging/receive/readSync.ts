import { currentUserNumber } from "@/core/account";
import { dbService } from "@/db";
import { socketService } from "@/transport";
import { EMsgTypes, EScoketEvents } from "@/wire/enums";

/** Tells the account's other devices that a chat or group has been read up to a message. */
export function emitSeenMessageEvent(conversationId: string, lastCreated: string): void {
  const me = currentUserNumber();
  const mark = { type: EMsgTypes.messageSeen, from: me, to: me, conversationId, lastCreated };
  socketService.emitSocketEvent(EScoketEvents.chatConfig, mark);
}

/** From another device. The mark may have waited, and what was written since is still unread. */
export async function takeReadMark(
  conversationId: string,
  lastCreated: string,
  account: string,
): Promise<void> {
  if (account !== currentUserNumber()) return;
  const last = dbService.getLastMessageForChatInPreferences(conversationId, account);
  if (!lastCreated || !last || Number(last.created) <= Number(lastCreated)) {
    await dbService.updateConversationCountToZero(conversationId, account);
    return;
  }
  await dbService.updateSeenUnreadTillMessageId({ conversationId, created: lastCreated });
  await dbService.getConversationsCountbyId(conversationId, account);
}
