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
  if (lastCreated) {
    await dbService.updateSeenUnreadTillMessageId({ conversationId, created: lastCreated });
    if ((await dbService.getConversationsCountbyId(conversationId, account)) > 0) return;
  }
  await dbService.updateConversationCountToZero(conversationId, account);
}
