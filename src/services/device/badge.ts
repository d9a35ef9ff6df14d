import { isConcealing } from "@/core/appLock";
import { onAnyChatChange } from "@/core/chats/chatChanges";
import { logFailure } from "@/core/debugLog";
import { globalState } from "@/core/globalState";
import { dbService } from "@/db";
import { device } from "@/device";

const RECOUNT_PAUSE_MS = 400;

/** At the lock too, the icon would tell that the empty app hides something. */
async function countForIcon(): Promise<number> {
  const isHidden = !globalState.currentUser || (await dbService.isMarkedConcealed());
  return isHidden ? 0 : dbService.getTotalConversationsCount();
}

/** Puts the unread chats on the app's icon; none after a decoy or the reverse PIN, until the real one. Never rejects. */
export async function updateNotificationBadge(): Promise<void> {
  try {
    const unread = await countForIcon();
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
