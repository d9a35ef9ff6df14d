import { mayShowChats } from "@/core/appLock";
import { tolerate } from "@/core/debugLog";
import { hasFailedHere } from "@/core/media/failedHere";
import { dbService } from "@/db";
import { awaitsFirst } from "@/groups/standing";

/**
 * Whether something is about to go. What has been refused, or has failed over this line, waits for its author. What waits
 * in a group for the first who joins counts only `evenToNobody`.
 */
export async function isSending({ evenToNobody = false } = {}): Promise<boolean> {
  if (!mayShowChats()) return false;
  const waiting = await tolerate("Reading what waits", dbService.getPendingMessages(), null);
  const going = waiting?.filter((row) => row.isMessageDelivered && !hasFailedHere(row)) ?? [];
  if (evenToNobody) return going.length > 0;
  for (const chatId of new Set(going.map(({ conversationId }) => conversationId))) {
    const chat = await dbService.getConversationsbyId(chatId);
    if (!chat || !awaitsFirst(chat)) return true;
  }
  return false;
}
