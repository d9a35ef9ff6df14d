import { mayShowChats } from "@/core/appLock";
import { tolerate } from "@/core/debugLog";
import { hasFailedHere } from "@/core/media/failedHere";
import { dbService } from "@/db";

/** Whether something is about to go. What has been refused, or has failed over this line, waits for its author. */
export async function isSending(): Promise<boolean> {
  if (!mayShowChats()) return false;
  const waiting = await tolerate("Reading what waits", dbService.getPendingMessages(), null);
  return waiting?.some((row) => row.isMessageDelivered && !hasFailedHere(row)) ?? false;
}
