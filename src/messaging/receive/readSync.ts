import { currentUserNumber } from "@/core/account";
import { watchAccount } from "@/core/async/lateReplies";
import { getAccurateTime, getUniqueMessageTime } from "@/core/clock";
import { dbService } from "@/db";
import { socketService } from "@/transport";
import { EMsgTypes, EScoketEvents } from "@/wire/enums";
import { hasTrait } from "@/wire/messageTypes";
import { CALL_TIMES_DIFFER_BY_MS, isPlausible, writtenAt } from "@/wire/time";

/** Tells the account's other devices that a chat or group has been read up to a message. */
export function emitSeenMessageEvent(conversationId: string, lastCreated: string): void {
  const me = currentUserNumber();
  // A friend's id can lie far ahead, and would cover whatever is written until then.
  const isPossible = isPlausible(Number(lastCreated), getAccurateTime());
  const upTo = isPossible ? lastCreated : String(getUniqueMessageTime());
  const mark = { type: EMsgTypes.messageSeen, from: me, to: me, conversationId, lastCreated: upTo };
  socketService.emitSocketEvent(EScoketEvents.chatConfig, mark);
}

/** The same of all that is here: a large file comes in behind what was written after it. */
export async function tellAllRead(chatId: string): Promise<void> {
  const isSameAccount = watchAccount();
  const last =
    (await dbService.getLastReceivedMessage(chatId)) ??
    (await dbService.getConversationLastMessage(chatId));
  if (isSameAccount()) emitSeenMessageEvent(chatId, last?.created ?? "");
}

/** From another device. The mark may have waited, and what was written since is still unread. */
export async function takeReadMark(
  conversationId: string,
  lastCreated: string,
  account: string,
): Promise<void> {
  if (account !== currentUserNumber()) return;
  const last = dbService.getLastMessageForChatInPreferences(conversationId, account);
  const isCallSeen =
    last &&
    hasTrait(last.type, "call") &&
    writtenAt(last) <= Number(lastCreated) + CALL_TIMES_DIFFER_BY_MS;
  if (lastCreated && !isCallSeen) {
    await dbService.updateSeenUnreadTillMessageId({ conversationId, created: lastCreated });
    if ((await dbService.getConversationsCountbyId(conversationId, account)) > 0) return;
  }
  await dbService.updateConversationCountToZero(conversationId, account);
}
