/** Tells the server the account's screenshot settings, which it gives to the next phone. */
import { apiService } from "@/api";
import { currentUserNumber } from "@/core/account";
import { isSocketConnected } from "@/core/state/socket";
import { dbService } from "@/db";
import { locksUnder, MODES, type SsBlockGlobalSetting } from "@/db/screenshots/policy";
import { emitChatLockDataToServer } from "@/messaging/control/locks/chatLocks";
import { assertSignedIn } from "@/messaging/friends/store";
import { emitControlMessage } from "@/messaging/outbox/control";
import { commitAndTell, conversationsMerged, InitSocket, SocketDownError } from "@/transport";
import { EMsgTypes, ESSBlockMode } from "@/wire/enums";
import type { ChatDetails } from "@/wire/records/conversation";
import type { LockMaps } from "@/wire/socket/chatLocks";

function listInForce({ mode, excludedNumbers, specificNumbers }: SsBlockGlobalSetting) {
  if (mode === ESSBlockMode.EVERYONE_EXCLUDE) return excludedNumbers;
  return mode === ESSBlockMode.SPECIFIC_CONTACT ? specificNumbers : [];
}

/** Rejects without a line: it is all sent again on the next. */
async function tellChats(account: string, isTold: (chat: ChatDetails, locks: LockMaps) => boolean) {
  if (!isSocketConnected()) throw new SocketDownError();
  await InitSocket();
  await conversationsMerged();
  const settings = await dbService.getScreenshotSettings(account);
  const chats = await dbService.getAllConversations(account);
  const chatOf = new Map(chats.map((chat) => [chat.chatId, chat]));
  for (const { number: to, chatId } of await dbService.protectionsUnder(settings, account)) {
    const chat = chatOf.get(chatId);
    if (!chat || isTold(chat, locksUnder(settings, to, account))) continue;
    // With many chats it takes a while, in which the person may have chosen again.
    const locks = locksUnder(await dbService.getScreenshotSettings(account), to, account);
    assertSignedIn(account);
    const content = JSON.stringify({ ...locks, messageNotAdded: true });
    await commitAndTell(
      () => dbService.updateConversationChatLockOnSS(chatId, locks, account),
      () => {
        // Sent behind the notice, which may wait for a friend who is away.
        emitControlMessage({ to, type: EMsgTypes.chatLockOnSSMsg, chatId, content });
        emitChatLockDataToServer({ chatId, to, ...locks });
      },
    );
  }
}

/**
 * Tells the chats again: a connection begins with the server's chats, as they were before it heard
 * of this setting.
 */
function settleChats(account: string): Promise<void> {
  return tellChats(
    account,
    ({ enableChatLock, blockUponSsFor }, { enableChatLockObj, blockUponSsForObj }) =>
      Boolean(enableChatLock[account]) === enableChatLockObj[account] &&
      Boolean(blockUponSsFor[account]) === blockUponSsForObj[account],
  );
}

/**
 * Call it after two devices have chosen while apart. Their events may have crossed, so the chats
 * here may not say what their partners have heard last.
 */
export const tellAllChats = () => tellChats(currentUserNumber(), () => false);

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
