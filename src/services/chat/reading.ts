import { watchAccount } from "@/core/async/lateReplies";
import { inBackground } from "@/core/debugLog";
import { dbService } from "@/db";
import { emitSeenMessageEvent } from "@/messaging/receive/readSync";

/** Here and on the account's other devices. */
export function markRead(chatId: string): void {
  const last = dbService.getLastMessageForChatInPreferences(chatId);
  const isSameAccount = watchAccount();
  // Counted in the database, ahead of the reset: the cached count lags while the list is hidden.
  const told = dbService.getUnreadConversationCountById(chatId).then((unread) => {
    if (unread > 0 && isSameAccount()) emitSeenMessageEvent(chatId, last?.created ?? "");
  });
  inBackground("Telling the other devices of a read chat", told);
  inBackground("Marking a chat read", dbService.updateConversationCountToZero(chatId));
}
