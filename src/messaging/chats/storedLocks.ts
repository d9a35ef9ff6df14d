/** A chat's screenshot locks as this phone holds them. */

import { currentUserNumber } from "@/core/account";
import { logFailure } from "@/core/debugLog";
import { dbService } from "@/db";
import type { LockMaps } from "@/wire/socket/chatLocks";
import { assertSignedIn } from "../friends/store";

export const NO_LOCKS: LockMaps = {
  enableChatLockObj: {},
  chatLockedForObj: {},
  blockUponSsForObj: {},
};

export async function getStoredChatLockState(
  chatId: string,
  fallback = NO_LOCKS,
  account = currentUserNumber(),
): Promise<LockMaps> {
  try {
    const chat = await dbService.getConversationsbyId(chatId, account);
    if (!chat) return fallback;
    return {
      enableChatLockObj: { ...chat.enableChatLock },
      chatLockedForObj: { ...chat.chatLockedFor },
      blockUponSsForObj: { ...chat.blockUponSsFor },
    };
  } catch (error) {
    logFailure("Reading a chat's locks", error);
    return fallback;
  }
}

/** Lays `changes` over the stored maps and gives the maps as they are then. */
export async function mergeChatLocks(
  chatId: string,
  changes: LockMaps,
  account: string,
): Promise<LockMaps> {
  await dbService.updateConversationChatLockOnSS(chatId, changes, account);
  // Each lock allows one request to lift it, also when the last one ended while the chat was closed.
  if (account in changes.chatLockedForObj) {
    await dbService.resetSsUnblockRequestFor(chatId, account, account);
  }
  return getStoredChatLockState(chatId, changes, account);
}

/** The maps as `mergeChatLocks` will leave them, for telling them in the same commit. */
export async function locksAfter(
  chatId: string,
  changes: LockMaps,
  account: string,
): Promise<LockMaps> {
  const stored = await getStoredChatLockState(chatId, NO_LOCKS, account);
  assertSignedIn(account);
  return {
    enableChatLockObj: { ...stored.enableChatLockObj, ...changes.enableChatLockObj },
    chatLockedForObj: { ...stored.chatLockedForObj, ...changes.chatLockedForObj },
    blockUponSsForObj: { ...stored.blockUponSsForObj, ...changes.blockUponSsForObj },
  };
}
