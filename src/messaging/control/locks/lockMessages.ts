import { globalState } from "@/core/globalState";
import { dbService } from "@/db";
import { EMsgSendTypes, EMsgTypes } from "@/wire/enums";
import { isOn, isRecord, unwrapJson } from "@/wire/json";
import type { MessageRecord } from "@/wire/records/message";
import { locksSetBy } from "@/wire/socket/chatLocks";
import { writtenAt } from "@/wire/time";
import { sideOf } from "../../arrivals/draft";
import type { FromFriend, PairHandler } from "../../arrivals/fromFriend";
import { mergeChatLocks } from "../../chats/storedLocks";
import { assertSignedIn } from "../../friends/store";
import { emitControlMessage } from "../../outbox/control";
import { sendPlainMessage } from "../../send/send";
import { controlPorts } from "../ports";

/**
 * Sends a stored lock message and marks it sent; while offline that rejects and the row stays
 * pending. With `skipAck` the message has no row, and waits in the socket's queue instead.
 */
export async function addOfflineLockMessage(
  message: MessageRecord,
  to: string,
  skipAck = false,
): Promise<unknown> {
  if (!skipAck) return sendPlainMessage(message, to);
  const { type, content, conversationId: chatId, created } = message;
  return emitControlMessage({ to, type, content, chatId, created });
}

export async function addIncomingOfflineLockMessage(
  { message, chatId, friend, account, isOwnCopy }: FromFriend,
  content = message.content,
): Promise<void> {
  const { created, type } = message;
  await dbService.addMessage(
    {
      conversationId: chatId,
      created,
      time: String(writtenAt(message)),
      type,
      content,
      user: isOwnCopy ? account : friend.userNumber,
      messageType: EMsgSendTypes.normal,
      renderTime: true,
      ...sideOf(isOwnCopy),
      isMessageDelivered: true,
    },
    { account },
  );
}

/** Applies a lock message. Gives the content of its notice, or null when it was turned down. */
type LockChange = (
  incoming: FromFriend,
  content: Record<string, unknown>,
) => Promise<string | null>;

const applyOfflineLock: LockChange = async ({ message, chatId, friend, account }, content) => {
  const chat = await dbService.getConversationsbyId(chatId, account);
  // Only who set the lock may lift it, and taking it over would be the first step to that.
  if (chat?.offlineLocked && chat.offlineLockedBy === account) return null;
  assertSignedIn(account);
  const isLocked = isOn(content.isLocked);
  const choice = { ...message, conversationId: chatId, user: friend.userNumber };
  // A choice that was made without a line comes after a later one from another of the friend's devices.
  if (await dbService.noteIfLatest(choice, "setting", account)) {
    await dbService.updateConversationOfflineLock(chatId, isLocked, friend.userNumber);
  }
  return JSON.stringify({ isLocked, user: friend.userNumber });
};

const applyScreenshotLocks: LockChange = async (
  { message, chatId, friend, account, road },
  content,
) => {
  const claimed = locksSetBy(friend.userNumber, account, content);
  // A lock-out comes from the server without a message, since the server knows of the capture. So a
  // message only lets people in, and one that waited may be older than the lock that the server's
  // list of chats has just brought.
  const isStale = road === "batch" || claimed.chatLockedForObj[account];
  const changes = isStale ? { ...claimed, chatLockedForObj: {} } : claimed;
  const { enableChatLockObj } = await mergeChatLocks(chatId, changes, account);
  // But the message has answered the request, and the later lock allows another one.
  if (road === "batch" && account in claimed.chatLockedForObj) {
    await dbService.resetSsUnblockRequestFor(chatId, account, account);
  }
  if (globalState.currentChat === chatId) {
    const chat = await dbService.getConversationsbyId(chatId, account);
    const isProtected = enableChatLockObj[friend.userNumber] === true;
    controlPorts.startAndroidScreenshotListener(isProtected || Boolean(chat?.bubbleMessageTimer));
  }
  return message.content;
};

/** For `offlineLock`, `chatLockOnSSMsg` and `screenShotProtection`. */
export const processIncomingOfflineLockMessage: PairHandler = async (incoming) => {
  const { message, account, isOwnCopy } = incoming;
  const content = unwrapJson(message.content);
  if (!isRecord(content)) return "done";

  // Without a notice it leaves no row by which a repeat is known, and that would undo what was chosen since.
  const isSilent = isOn(content.messageNotAdded);
  if (isSilent && (await dbService.isMessageMarked(message, account))) return "done";
  const apply = message.type === EMsgTypes.offlineLock ? applyOfflineLock : applyScreenshotLocks;
  // The server tells the account's own locks to its devices by itself.
  const notice = isOwnCopy ? message.content : await apply(incoming, content);
  if (isSilent) await dbService.markMessageKnown(message, account);
  else if (notice !== null) await addIncomingOfflineLockMessage(incoming, notice);
  return "done";
};

/** A friend who is locked out asks to be let back in. It is counted, and leaves no message. */
export const processUnblockRequest: PairHandler = async ({ chatId, friend, account }) => {
  const count = await dbService.incrementSsUnblockRequestFor(chatId, friend.userNumber, account);
  return count === undefined ? "keep" : "done";
};
