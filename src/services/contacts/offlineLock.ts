import { requireCurrentUser } from "@/core/account";
import { inBackground } from "@/core/debugLog";
import { dbService } from "@/db";
import { emitOfflineLockEvent } from "@/messaging/chats/settings";
import { addOfflineLockMessage } from "@/messaging/control/locks/lockMessages";
import { assertSignedIn } from "@/messaging/friends/store";
import { commitWithNotice } from "@/messaging/outbox/queue";
import { ownMessage } from "@/messaging/send/ownMessage";
import { conversationsMerged } from "@/transport";
import { createChatID } from "@/wire/chatId";
import { EMsgTypes } from "@/wire/enums";

/** Puts the offline lock on the chat with somebody, or lifts it, with a notice on both sides. */
export async function setOfflineLock(userNumber: string, isLocked: boolean): Promise<void> {
  const account = requireCurrentUser();
  // Just after connecting, the server's list of chats would undo the lock.
  await conversationsMerged();
  assertSignedIn(account);
  const chatId = createChatID(account, userNumber);
  if (!dbService.getChatDetailsInPrefrences(chatId)) return;

  const route = { account, chatId };
  const notice = ownMessage({
    ...route,
    type: EMsgTypes.offlineLock,
    content: JSON.stringify({ isLocked, user: account }),
    isMessageDelivered: true,
  });
  await commitWithNotice(route, notice, {
    change: () => dbService.updateConversationOfflineLock(chatId, isLocked, account),
    tell: () =>
      emitOfflineLockEvent({ chatId, lockChosenAt: notice.created }, userNumber, isLocked),
  });
  assertSignedIn(account);
  inBackground("Sending a lock notice", addOfflineLockMessage(notice, userNumber));
}
