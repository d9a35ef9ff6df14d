import { isConcealing } from "@/core/appLock";
import { logFailure } from "@/core/debugLog";
import { globalState } from "@/core/globalState";
import { dbService } from "@/db";
import { device } from "@/device";

/** Puts the unread chats on the app's icon; none under the reverse or decoy PIN. Never rejects. */
export async function updateNotificationBadge(): Promise<void> {
  try {
    const unread = globalState.currentUser ? await dbService.getTotalConversationsCount() : 0;
    await device.notifications.setBadgeCount(isConcealing() ? 0 : unread);
  } catch (error) {
    logFailure("Updating the icon's badge", error);
  }
}
