/** The account's own side of a chat's screenshot locks. None of these rejects. */

import { currentUserNumber } from "@/core/account";
import { inBackground, logFailure, tolerate } from "@/core/debugLog";
import { getUniqueMessageTime } from "@/core/time/clock";
import { dbService } from "@/db";
import { isProtectedAgainst } from "@/db/screenshots/policy";
import { commitAndTell, socketService } from "@/transport";
import { EConvoType, EMsgTypes, EScoketEvents } from "@/wire/enums";
import type { ConversationRecord } from "@/wire/records/conversation";
import type { LockMaps } from "@/wire/socket/chatLocks";
import type { FromFriend } from "../../arrivals/fromFriend";
import {
  getStoredChatLockState,
  locksAfter,
  mergeChatLocks,
  NO_LOCKS,
} from "../../chats/storedLocks";
import { assertSignedIn } from "../../friends/store";
import { emitControlMessage } from "../../outbox/control";
import { ownMessage } from "../../send/ownMessage";
import { sendPlainMessage } from "../../send/send";

/** By the settings: a stranger who has just written has no row yet, and a friend's flags may be old. */
async function myLocksFor(friendNumber: string, account: string): Promise<LockMaps> {
  const reading = dbService.getScreenshotSettings(account);
  const settings = await tolerate("Reading the screenshot settings", reading, null);
  const blocksUpon = Boolean(settings?.blockUponNumbers.includes(friendNumber));
  const isProtected = settings !== null && isProtectedAgainst(settings, friendNumber);
  return {
    enableChatLockObj: { [account]: isProtected },
    chatLockedForObj: {},
    blockUponSsForObj: blocksUpon ? { [account]: true } : {},
  };
}

function asColumns(maps: Partial<LockMaps>) {
  return {
    enableChatLock: JSON.stringify(maps.enableChatLockObj ?? {}),
    chatLockedFor: JSON.stringify(maps.chatLockedForObj ?? {}),
    blockUponSsFor: JSON.stringify(maps.blockUponSsForObj ?? {}),
  };
}

/** As JSON texts, ready to be spread into the record of a new conversation. */
export async function getMyScreenshotLocksForFriend(friendNumber: string) {
  return asColumns(await myLocksFor(friendNumber, currentUserNumber()));
}

export function emitChatLockDataToServer(
  { chatId, to, ...maps }: { chatId: string; to: string } & Partial<LockMaps>,
  onAcknowledged?: (reply: unknown) => void,
): void {
  const chosenAt = getUniqueMessageTime();
  const event = { type: EConvoType.UPDATE_CHAT_LOCK, chatId, ...asColumns(maps), to, chosenAt };
  socketService.emitSocketEvent(EScoketEvents.convoConfig, event, onAcknowledged);
}

type SaidLocks = Partial<Pick<ConversationRecord, "enableChatLock" | "blockUponSsFor">>;

/** Whether the server's record of a chat, which both phones have, says of the account what `locks` do. */
function isSaid(locks: LockMaps, said: SaidLocks, account: string): boolean {
  const { enableChatLock = {}, blockUponSsFor = {} } = said;
  const blocksUpon = locks.blockUponSsForObj[account] === true;
  return (
    enableChatLock[account] === locks.enableChatLockObj[account] &&
    (blockUponSsFor[account] === true || !blocksUpon)
  );
}

/**
 * Tells somebody who has just opened a chat how the account protects it. Neither side sees a
 * notice. The server's record shows the account's other devices, and its next phone, what has been
 * told. What that record has already isn't repeated: somebody who opens a chat again and again
 * would keep this phone's own messages waiting.
 */
export async function sendMyScreenshotLocksToFriend(
  chatId: string,
  friendNumber: string,
  { onlyIfProtected = false, said = {} }: { onlyIfProtected?: boolean; said?: SaidLocks } = {},
): Promise<void> {
  const account = currentUserNumber();
  if (!chatId || !friendNumber || friendNumber === account) return;
  try {
    const locks = await myLocksFor(friendNumber, account);
    if (onlyIfProtected && !locks.enableChatLockObj[account]) return;
    assertSignedIn(account);
    if (isSaid(locks, said, account)) return void (await mergeChatLocks(chatId, locks, account));
    const content = JSON.stringify({ ...locks, messageNotAdded: true });
    await commitAndTell(
      () => mergeChatLocks(chatId, locks, account),
      () => {
        emitControlMessage({ to: friendNumber, type: EMsgTypes.chatLockOnSSMsg, content, chatId });
        emitChatLockDataToServer({ chatId, to: friendNumber, ...locks });
      },
    );
  } catch (error) {
    logFailure("Announcing a chat's locks", error);
  }
}

export function protectionNotice(chatId: string, locks: LockMaps, account: string) {
  const content = JSON.stringify(locks);
  return ownMessage({ account, chatId, type: EMsgTypes.screenShotProtection, content });
}

/** Switches the account's entries on in the chat with a friend whose screenshots it punishes. */
export async function applyBlockUponSsToConversation(
  chatId: string,
  friendNumber: string,
): Promise<void> {
  const account = currentUserNumber();
  try {
    const changes = await myLocksFor(friendNumber, account);
    if (!changes.blockUponSsForObj[account]) return;
    const chat = await dbService.getConversationsbyId(chatId, account);
    if (!chat || (chat.enableChatLock[account] && chat.blockUponSsFor[account])) return;

    const locks = await locksAfter(chatId, changes, account);
    const notice = protectionNotice(chatId, locks, account);
    await commitAndTell(
      () =>
        Promise.all([
          mergeChatLocks(chatId, changes, account),
          dbService.addMessage(notice, { account }),
        ]),
      () => emitChatLockDataToServer({ chatId, to: friendNumber, ...locks }),
    );
    assertSignedIn(account);
    inBackground("Sending a protection notice", sendPlainMessage(notice, friendNumber));
  } catch (error) {
    logFailure("Switching on block upon screenshot", error);
  }
}

/** For a screenshot or recording notice: locks its author out, if the account has asked for that. */
export async function lockChatUponScreenshot({
  chatId,
  friend: { userNumber: culprit },
  account,
  road,
}: FromFriend): Promise<void> {
  try {
    const mine = await myLocksFor(culprit, account);
    if (!mine.blockUponSsForObj[account]) return;
    const before = await getStoredChatLockState(chatId, NO_LOCKS, account);
    const { [culprit]: isLocked } = before.chatLockedForObj;
    // The server has locked him out at once, and another device may have let him in again since.
    const isSettled = road === "batch" && isLocked !== undefined;
    if (isLocked || isSettled) return;

    const changes = { ...mine, chatLockedForObj: { [culprit]: true } };
    const locks = await locksAfter(chatId, changes, account);
    await commitAndTell(
      () => mergeChatLocks(chatId, changes, account),
      () => emitChatLockDataToServer({ chatId, to: culprit, ...locks }),
    );
  } catch (error) {
    logFailure("Locking a chat after a screenshot", error);
  }
}
