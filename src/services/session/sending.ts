import { mayShowChats } from "@/core/appLock";
import { tolerate } from "@/core/debugLog";
import { hasFailedHere } from "@/core/media/failedHere";
import { dbService } from "@/db";
import { awaitsFirst } from "@/groups/standing";

/** `end`: the account goes from this device, with all that waits here. */
type Interruption = "restart" | "switch" | "end";

/**
 * Whether something is about to go that the interruption would hold up. What has been refused, or has failed over this
 * line, waits for its author. What waits in a group for the first who joins is held up only by an `end`, and changes,
 * such as a removal from a group, go by themselves after a restart.
 */
export async function isSending(by: Interruption): Promise<boolean> {
  if (!mayShowChats()) return false;
  const readUntold = () => tolerate("Reading untold changes", dbService.hasUntoldChanges(), false);
  if (by !== "restart" && (await readUntold())) return true;
  const waiting = await tolerate("Reading what waits", dbService.getPendingMessages(), null);
  const going = waiting?.filter((row) => row.isMessageDelivered && !hasFailedHere(row)) ?? [];
  if (by === "end") return going.length > 0;
  for (const chatId of new Set(going.map(({ conversationId }) => conversationId))) {
    const chat = await dbService.getConversationsbyId(chatId);
    if (!chat || !awaitsFirst(chat)) return true;
  }
  return false;
}
