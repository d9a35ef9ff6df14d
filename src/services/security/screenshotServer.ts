/** Tells the server the account's screenshot settings, which it gives to the next phone. */
import { apiService } from "@/api";
import { currentUserNumber } from "@/core/account";
import { isSocketConnected } from "@/core/state/socket";
import { dbService } from "@/db";
import {
  isProtectedAgainst,
  MODES,
  type ScreenshotSettings,
  type SsBlockGlobalSetting,
} from "@/db/screenshots/policy";
import { emitChatLockDataToServer } from "@/messaging/control/locks/chatLocks";
import { assertSignedIn } from "@/messaging/friends/store";
import { emitControlMessage } from "@/messaging/outbox/control";
import { commitAndTell, conversationsMerged, InitSocket, SocketDownError } from "@/transport";
import { EMsgTypes, ESSBlockMode } from "@/wire/enums";
import type { LockMaps } from "@/wire/socket/chatLocks";

function listInForce({ mode, excludedNumbers, specificNumbers }: SsBlockGlobalSetting) {
  if (mode === ESSBlockMode.EVERYONE_EXCLUDE) return excludedNumbers;
  return mode === ESSBlockMode.SPECIFIC_CONTACT ? specificNumbers : [];
}

/** What the settings mean for the chat with `friend`. Whoever isn't on the list is let in. */
export function locksUnder(
  settings: ScreenshotSettings,
  friend: string,
  account: string,
): LockMaps {
  const isListed = settings.blockUponNumbers.includes(friend);
  return {
    enableChatLockObj: { [account]: isProtectedAgainst(settings, friend) },
    chatLockedForObj: isListed ? {} : { [friend]: false },
    blockUponSsForObj: { [account]: isListed },
  };
}

/**
 * A connection begins with the server's chats, as they were before it heard of this, and what another
 * device has told friends may hold no more. Rejects without a line: it is all sent again on the next.
 */
async function settleChats(account: string): Promise<void> {
  if (!isSocketConnected()) throw new SocketDownError();
  await InitSocket();
  await conversationsMerged();
  const settings = await dbService.getScreenshotSettings(account);
  const chats = await dbService.getAllConversations(account);
  const chatOf = new Map(chats.map((chat) => [chat.chatId, chat]));
  for (const { number: to, chatId } of await dbService.protectionsUnder(settings, account)) {
    const chat = chatOf.get(chatId);
    const locks = locksUnder(settings, to, account);
    const isSettled =
      Boolean(chat?.enableChatLock[account]) === locks.enableChatLockObj[account] &&
      Boolean(chat?.blockUponSsFor[account]) === locks.blockUponSsForObj[account];
    if (!chat || isSettled) continue;
    assertSignedIn(account);
    const content = JSON.stringify({ ...locks, messageNotAdded: true });
    await commitAndTell(
      () => dbService.updateConversationChatLockOnSS(chatId, locks, account),
      () => {
        // Behind the notice that may wait for a friend who is away.
        emitControlMessage({ to, type: EMsgTypes.chatLockOnSSMsg, chatId, content });
        emitChatLockDataToServer({ chatId, to, ...locks });
      },
    );
  }
}

export async function sendScreenshotPolicy(): Promise<void> {
  const account = currentUserNumber();
  const policy = await dbService.getScreenshotSettings(account);
  await apiService.updateSSPolicy({
    ScreenshotPolicy: MODES.indexOf(policy.mode) as 0 | 1 | 2 | 3,
    FriendIds: listInForce(policy).join(","),
  });
  await settleChats(account);
}

export async function sendBlockUponList(): Promise<void> {
  const account = currentUserNumber();
  const { blockUponNumbers } = await dbService.getScreenshotSettings(account);
  await apiService.updateBlockUponSS({
    BlockUponScreenshot: blockUponNumbers.length > 0,
    FriendIds: blockUponNumbers.join(","),
  });
  await settleChats(account);
}
