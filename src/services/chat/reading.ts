import { watchAccount } from "@/core/async/lateReplies";
import { inBackground } from "@/core/debugLog";
import { dbService } from "@/db";
import { tellAllRead } from "@/messaging/receive/readSync";

async function tellIfUnread(chatId: string): Promise<void> {
  const isSameAccount = watchAccount();
  const hasDot = dbService.getLastMessageForChatInPreferences(chatId)?.dotBadge;
  // Counted in the database: the cached count lags while the list is hidden.
  const unread = await dbService.getUnreadConversationCountById(chatId);
  if ((hasDot || unread > 0) && isSameAccount()) await tellAllRead(chatId);
}

/** Here and on the account's other devices. */
export function markRead(chatId: string): void {
  // Begun ahead of the reset, which leaves nothing to count.
  inBackground("Telling the other devices of a read chat", tellIfUnread(chatId));
  inBackground("Marking a chat read", dbService.updateConversationCountToZero(chatId));
}
