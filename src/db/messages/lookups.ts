/** Finds single messages, such as a chat's newest one. */
import { tolerate } from "@/core/debugLog";
import { EGroupTypes, EMsgTypes } from "@/wire/enums";
import { hasTrait } from "@/wire/messageTypes";
import { type MessageKey, type MessageRecord, visualContentOf } from "@/wire/records/message";
import type { Absence } from "@/wire/socket/init";
import { currentAccount } from "../engine/account";
import { readCount } from "../engine/execute";
import { UNSENT } from "../schema/tables/messageIndexes";
import {
  and,
  byKey,
  type Filter,
  HAS_CONTENT,
  IN_GROUP,
  inChat,
  MINE,
  ofAccount,
  oneOf,
  typeHas,
  typeIn,
  waitingToBeSent,
  where,
} from "./filter";
import { findMessage, type IndexName, listMessages, messagesBy, selectMessages } from "./rows";

export const NEWEST_FIRST = { rest: "ORDER BY created DESC" };

export const inOwnChat = (chatId: string) => inChat(currentAccount(), chatId);

export function getMessagebyCreated(
  key: MessageKey,
  account = currentAccount(),
): Promise<MessageRecord | null> {
  return findMessage(byKey(account, key), { index: "byKey", rest: "ORDER BY id" });
}

const WORDS = `iif(${typeHas("captioned")}, iif(json_valid(content), content ->> '$.text', ''), content)`;

/** Whether a message that was written on this device since that moment has just these words. */
export async function hasSaidSince(
  moment: number,
  words: string,
  chatId: string,
  account: string,
): Promise<boolean> {
  const { sql, params } = and(
    inChat(account, chatId),
    MINE,
    "myOwnSyncMessage IS NOT 1",
    where(`created >= ? AND ${WORDS} = ?`, String(Math.trunc(moment)), words),
  );
  return (await readCount(`SELECT EXISTS (SELECT 1 FROM messages WHERE ${sql})`, params)) > 0;
}

export function getConversationLastMessage(chatId: string): Promise<MessageRecord | null> {
  return findMessage(inOwnChat(chatId), NEWEST_FIRST);
}

/** Of what somebody else has written and the person has read, the last that was sent: a large file comes in behind later words. */
export function getLastReadMessage(chatId: string): Promise<MessageRecord | null> {
  // Judged by author and not by `isMine`, which is also set for a group's notices.
  const received = and(inOwnChat(chatId), where("ifnull(user, '') <> ?", currentAccount()));
  const read = and(received, "renderTime IS NOT 0");
  return findMessage(read, { index: "byTime", rest: "ORDER BY time DESC" });
}

function getNewestOf(type: EGroupTypes, chatId: string): Promise<MessageRecord | null> {
  return findMessage(and(inOwnChat(chatId), typeIn([type])), { ...NEWEST_FIRST, index: "byType" });
}

export const getAdminInviteMessage = (chatId: string) =>
  getNewestOf(EGroupTypes.INVITE_USER_AS_ADMIN, chatId);

export const getGroupInviteMessage = (chatId: string) =>
  getNewestOf(EGroupTypes.REQUEST_TO_JOIN_GROUP, chatId);

/** The chat's latest word, from either side, about how long its messages live. */
export function getLastTimerNotice(
  chatId: string,
  account = currentAccount(),
): Promise<MessageRecord | null> {
  const notices = and(inChat(account, chatId), typeIn([EMsgTypes.bubbleMessageSetting]));
  return findMessage(notices, { ...NEWEST_FIRST, index: "byType" });
}

export function getMessagebyChatId(chatId: string): Promise<MessageRecord[]> {
  return listMessages(inOwnChat(chatId));
}

/** Tombstones included. */
export function getMessagesByCreated(
  chatId: string,
  createds: readonly string[],
  account = currentAccount(),
): Promise<MessageRecord[]> {
  return listMessages(and(inChat(account, chatId), oneOf("created", createds)), { index: "byKey" });
}

/** Own messages among these that show as failed, and that the server hasn't taken as far as this phone knows. */
export function getFailedUnsent(
  chatId: string,
  createds: readonly string[],
  account: string,
): Promise<MessageRecord[]> {
  const own = and(inChat(account, chatId), oneOf("created", createds), where("user = ?", account));
  return listMessages(and(own, UNSENT, "isMessageDelivered = 0"), { index: "byKey" });
}

/** Pictures and videos that are on this phone and here to stay. */
const inGallery = (chatId: string) =>
  and(
    inOwnChat(chatId),
    typeHas("inGallery"),
    HAS_CONTENT,
    "iif(isMine AND myOwnSyncMessage IS NOT 1, isMediaUploaded, isMediaDownloaded) = 1",
    "isMediaAvailable = 1",
    "messageType IS NOT 'bubble' AND isViewOnce IS NOT 1",
  );

export function getMediaMsgs(chatId: string): Promise<MessageRecord[]> {
  return listMessages(inGallery(chatId), { index: "byType", rest: "ORDER BY id" });
}

/** Nobody turns more pages of the gallery, and that of an old chat has tens of thousands. */
const MOST_AROUND = 500;

/** What stands on either side of a message in its chat's gallery, and itself. Oldest first. */
export async function getMediaAround(
  { conversationId, time }: Pick<MessageRecord, "conversationId" | "time">,
  most = MOST_AROUND,
): Promise<MessageRecord[]> {
  const read = (side: "<=" | ">", order: "ASC" | "DESC") =>
    listMessages(and(inGallery(conversationId), where(`time ${side} ?`, time)), {
      index: "byTime",
      rest: `ORDER BY time ${order} LIMIT ${most}`,
    });
  const [older, newer] = await Promise.all([read("<=", "DESC"), read(">", "ASC")]);
  return [...older.reverse(), ...newer];
}

/** Those of the listed messages that are still in the gallery. */
export function getMediaLeft(chatId: string, ids: readonly number[]): Promise<MessageRecord[]> {
  return listMessages(and(inGallery(chatId), oneOf("id", ids)));
}

/**
 * The lines that say whom this account has put out of a group then, and which it has left. Whoever was let in again since
 * has a later line.
 */
export async function getDepartures(
  { since, until }: Absence,
  account: string,
): Promise<MessageRecord[]> {
  const moves = typeIn([EGroupTypes.ADD_USER, EGroupTypes.REMOVE_USER]);
  const later = and(ofAccount(account), moves, where("CAST(created AS INTEGER) >= ?", since));
  const lines = await selectMessages(later, { index: "byType", rest: "ORDER BY created" });
  const last = new Map(
    lines.map((line) => [`${line.conversationId} ${line.metaData.receiver}`, line]),
  );
  return [...last.values()].filter(
    ({ type, user, created }) =>
      type === EGroupTypes.REMOVE_USER && user === account && Number(created) <= until,
  );
}

/** Own messages that the server hasn't taken, oldest first. */
export async function pendingMessages(
  account: string,
  among: Filter,
): Promise<MessageRecord[] | null> {
  const pending = and(among, waitingToBeSent(account));
  const unsent = await listMessages(pending, { index: "unsent", rest: "ORDER BY created" });
  return unsent.length > 0 ? unsent : null;
}

export function getPendingMessages(account = currentAccount()): Promise<MessageRecord[] | null> {
  return pendingMessages(account, ofAccount(account));
}

export function getPendingMessagesByGroupId(chatId: string): Promise<MessageRecord[] | null> {
  const account = currentAccount();
  return pendingMessages(account, inChat(account, chatId));
}

/** Group messages that no key opened, as the server would hand them over again. */
export async function getDecryptionFailureMessages(): Promise<
  (MessageRecord & { chatId: string; groupId: string })[]
> {
  const account = currentAccount();
  const failed = and(ofAccount(account), "isDecryptionFailed = 1", IN_GROUP, HAS_CONTENT);
  return (await listMessages(failed, { index: "undecrypted" })).map((message) => ({
    ...message,
    content: hasTrait(message.type, "captioned")
      ? visualContentOf(message.content).path
      : message.content,
    chatId: message.conversationId,
    groupId: message.conversationId,
    remainingDeliveredTo: JSON.stringify([account]),
  }));
}

export function countUpTo(
  limit: number,
  { sql, params }: Filter,
  index?: IndexName,
): Promise<number> {
  const counted = `SELECT count(*) FROM (SELECT 1 FROM ${messagesBy(index)} WHERE ${sql} LIMIT ?)`;
  return tolerate("Counting messages", readCount(counted, [...params, limit]), 0);
}

const MESSAGES_TO_A_STRANGER = 3;
const CONTENT = typeHas("content");
/** What counts towards the limit of somebody who hasn't been answered. The server counts a stranger's notices too. */
const COUNTED = typeHas("content", "call", "capture", "invitation", "setting");

export interface WrittenCounts {
  myMessagesCount: number;
  otherMessagesCount: number;
  /** Own messages that are still to leave. */
  waitingCount: number;
}

/** Counts just far enough to tell whether one may write again to somebody who hasn't answered. */
export async function getMessagesDataForUnknownQuon(chatId: string): Promise<WrittenCounts> {
  const waiting = and(inOwnChat(chatId), UNSENT, CONTENT, "isMessageDelivered IS NOT 0");
  const [myMessagesCount, otherMessagesCount, waitingCount] = await Promise.all([
    countUpTo(MESSAGES_TO_A_STRANGER, and(inOwnChat(chatId), COUNTED, "isMine = 1")),
    countUpTo(1, and(inOwnChat(chatId), CONTENT, "isMine = 0")),
    countUpTo(MESSAGES_TO_A_STRANGER, waiting, "unsent"),
  ]);
  return { myMessagesCount, otherMessagesCount, waitingCount };
}
