import { currentUserNumber } from "@/core/account";
import { onAnyChatChange } from "@/core/chats/chatChanges";
import { logFailure } from "@/core/debugLog";
import { prefs } from "@/core/prefs";
import { dbService } from "@/db";
import { device } from "@/device";

const RECOUNT_PAUSE_MS = 400;

/** At the lock, and after a quick login, the icon would tell that the empty app hides something. */
const isCounted = () =>
  currentUserNumber() !== "" && !prefs.SHOWN_EMPTY.of(currentUserNumber()).get();

/** Puts the unread chats on the app's icon; none after a decoy or the reverse PIN, until the real one. Never rejects. */
export async function updateNotificationBadge(): Promise<void> {
  try {
    const unread = isCounted() ? await dbService.getTotalConversationsCount() : 0;
    await device.notifications.setBadgeCount(isCounted() ? unread : 0);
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
