import { isConcealing } from "@/core/appLock";
import { onAnyChatChange } from "@/core/chats/chatChanges";
import { logFailure } from "@/core/debugLog";
import { globalState } from "@/core/globalState";
import { dbService } from "@/db";
import { device } from "@/device";

const RECOUNT_PAUSE_MS = 400;

/** Puts the unread chats on the app's icon; none while concealing. Never rejects. */
export async function updateNotificationBadge(): Promise<void> {
  try {
    const unread = globalState.currentUser ? await dbService.getTotalConversationsCount() : 0;
    await device.notifications.setBadgeCount(isConcealing() ? 0 : unread);
  } catch (error) {
    logFailure("Updating the icon's badge", error);
  }
}

/** For a start, and wherever the changes before it went unannounced. */
export function recountBadges(): Promise<unknown> {
  return Promise.all([
    dbService.refreshUnreadBadge(),
    dbService.getSpamConversationsCount(),
    updateNotificationBadge(),
  ]);
}

/** From now on the counts of unread chats and of requests, and the icon's, follow the chats. */
export function followChatsWithBadges(): void {
  onAnyChatChange(recountBadges, { parts: ["messages", "details"], pauseMs: RECOUNT_PAUSE_MS });
}
