import { currentUserNumber } from "@/core/account";
import { isCodeOwed } from "@/core/appLock";
import { appStore, updateSocketGroupProcessedIds, updateSocketProcessedIds } from "@/core/store";
import { dbService } from "@/db";
import { hasTrait } from "@/wire/messageTypes";

/** Counts the chats with something unread anew, for the badges. */
export function updateChatUnreadChatCount(): Promise<void> {
  return dbService.refreshUnreadBadge();
}

/** Lets the list mark the chats in which somebody wrote while the phone was away. */
export function processIncomingChatIds(
  messagesByChat: Readonly<Record<string, readonly { user: string; type: string }[]>>,
  isGroup = false,
): void {
  const me = currentUserNumber();
  const chatIds = Object.entries(messagesByChat)
    .filter(([, messages]) => messages.some((m) => m.user !== me && hasTrait(m.type, "written")))
    .map(([chatId]) => chatId);
  appStore.dispatch((isGroup ? updateSocketGroupProcessedIds : updateSocketProcessedIds)(chatIds));
}

/** False only while a second step of the sign-in is still owed. */
export const checkIf2FAEnabledAndVerified = (): boolean => !isCodeOwed();
