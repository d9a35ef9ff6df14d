/** Nothing in the app calls these. They are part of what this room offers. */

import { tolerate } from "@/core/debugLog";
import { getAccurateTime } from "@/core/time/clock";
import { isOneToOne } from "@/wire/chatId";
import { EGroupTypes, EMsgTypes } from "@/wire/enums";
import { typesWith } from "@/wire/messageTypes";
import {
  type MessageKey,
  type MessagePage,
  type MessageRecord,
  visualContentOf,
} from "@/wire/records/message";
import { currentAccount, requireAccount } from "../engine/account";
import { readCount, readRow, readRows } from "../engine/execute";
import { wipeTraces } from "../engine/traces";
import type { Row } from "../schema/catalogue";
import { AWAITING_REPORT, DISAPPEARING, UNSENT } from "../schema/tables/messageIndexes";
import { ACCEPTED, own, type Report } from "./delivery";
import {
  ALIVE,
  and,
  byKey,
  type Filter,
  HAS_CONTENT,
  IN_GROUP,
  ifFleeting,
  inChat,
  ofAccount,
  oneOf,
  shownInChatFilter,
  typeHas,
  typeIn,
  where,
} from "./filter";
import { groupByChat } from "./groupByChat";
import { addNotice } from "./keyNotice";
import { countUpTo, inOwnChat, NEWEST_FIRST, pendingMessages } from "./lookups";
import { extendMetaData } from "./media/metaData";
import { mediaOnPhone, pathsIn } from "./media/usage";
import {
  assemble,
  BY_TIME,
  callLogs,
  NO_LIMIT,
  NO_LOGS,
  NO_REACTION,
  newestFirst,
  withHasOlder,
} from "./pages";
import {
  BLANKED,
  findMessage,
  listMessages,
  messagesBy,
  selectMessages,
  setColumns,
  setColumnsQuietly,
} from "./rows";
import { RAN_OUT } from "./timers";

/** Marks what the server has accepted as sent, and on request as delivered. */
export function getMessagesByChatIdAndUpdateLastDelivered(
  chatId: string,
  asDelivered: boolean,
): Promise<void> {
  return setColumns(
    { isMsgSent: true, lastDelivered: asDelivered ? getAccurateTime() : undefined },
    and(inOwnChat(chatId), AWAITING_REPORT, ACCEPTED, "lastDelivered IS NULL"),
    "awaitingReport",
  );
}

/** Gives an own message a new id and time, so that it would travel as another one. */
export function updateMessageCreatedDate(key: MessageKey, created: string): Promise<void> {
  return setColumns({ created, time: created }, own(key));
}

/** Finishes messages whose acknowledgement was stamped just before the app died. */
export function patchForMediaUploadingCrash(): Promise<void> {
  const stamped = and(ofAccount(currentAccount()), UNSENT, ACCEPTED);
  return setColumnsQuietly({ isMsgSent: true }, stamped, "unsent");
}

export function updateMessageNotDeliveredBadge({
  conversationId,
  content,
}: Report<string>): Promise<void> {
  const reported = own({ conversationId, created: content });
  return setColumns({ isMessageDelivered: false, renderTime: false }, reported);
}

const MESSAGES_PER_CHAT = 500;

/** The newest 500 messages of every chat by chat id, oldest first. */
export async function getLast50Messages(): Promise<Record<string, Row<"messages">[]>> {
  const rows = await readRows<Row<"messages">>(
    `SELECT message.* FROM conversations CROSS JOIN messages AS message
     WHERE isChatFor = ? AND message.id IN (
       SELECT id FROM ${messagesBy("byKey")}
       WHERE isMessageFor = isChatFor AND conversationId = chatId ORDER BY created DESC LIMIT ?)
     ORDER BY message.created`,
    [currentAccount(), MESSAGES_PER_CHAT],
  );
  return groupByChat(rows, (row) => row.conversationId ?? "");
}

/** Adds the notice unless it already is the chat's newest message, and says whether it did. */
export function addKeyChangedMessageIfNeeded(chatId: string): Promise<boolean> {
  return addNotice({ chatId, account: requireAccount() });
}

export interface BubbleLayout {
  height: number;
  width: number;
  /** The font scale at which the bubble was measured. */
  font: number;
}

export function addMessageHeight(
  key: MessageKey,
  { height, width, font }: BubbleLayout,
): Promise<void> {
  const layout = { messageHeight: height, messageWidth: width, messageFont: font };
  return setColumns(
    { ...layout, forceCalculateMessageHeightFlag: false },
    byKey(currentAccount(), key),
  );
}

export function updateMessageHeight(key: MessageKey, height: number | null): Promise<void> {
  return setColumnsQuietly({ messageHeight: height }, byKey(currentAccount(), key));
}

export function updateForceHeightFlagByMessageId(key: MessageKey): Promise<void> {
  return setColumns({ forceCalculateMessageHeightFlag: true }, byKey(currentAccount(), key));
}

/** The height of all of a chat's bubbles together; null when it has none. */
export async function getMessagesHeightOffset(chatId: string): Promise<number | null> {
  const { sql, params } = inOwnChat(chatId);
  const total = `SELECT sum(abs(messageHeight)) AS height FROM messages WHERE ${sql}`;
  return (await readRow<{ height: number | null }>(total, params))?.height ?? null;
}

export function getSingleMessageById(id: number): Promise<MessageRecord | null> {
  return findMessage(and(ofAccount(currentAccount()), where("id = ?", id)));
}

export function getLastDeliveredMessage(
  chatId: string,
  account = currentAccount(),
): Promise<MessageRecord | null> {
  return findMessage(and(inChat(account, chatId), "lastDelivered IS NOT NULL"), NEWEST_FIRST);
}

export function getGroupMessagesBycreated(
  chatId: string,
  createds: readonly string[],
): Promise<MessageRecord[]> {
  return listMessages(and(inOwnChat(chatId), oneOf("created", createds), HAS_CONTENT));
}

/** Which of the listed messages are media whose upload hasn't finished. */
export async function getDeletedMessagebyCreated(
  chatId: string,
  createds: readonly string[],
): Promise<string[]> {
  const types = typeIn([...typesWith("inGallery"), EMsgTypes.voice]);
  const unfinished = and(
    inOwnChat(chatId),
    oneOf("created", createds),
    types,
    "isMediaUploaded = 0",
  );
  return (await listMessages(unfinished, { index: "byKey" })).map(({ created }) => created);
}

export async function getPendingMessageByCreated(key: MessageKey): Promise<MessageRecord | null> {
  const account = currentAccount();
  return (await pendingMessages(account, byKey(account, key)))?.[0] ?? null;
}

/** How many notices of its creation a group has. */
export function checkMessagePresentOrNot(chatId: string): Promise<number> {
  return countUpTo(NO_LIMIT, and(inOwnChat(chatId), typeIn([EGroupTypes.CREATE_GROUP])));
}

/**
 * Everything from the oldest message held on; 0 asks for all. A message that came late has a high
 * id and an old time, so the page reaches back to it and leaves no gap in between.
 */
export function getUpdatedMessagesTillLastId(chatId: string, fromId: number): Promise<MessagePage> {
  const chat = inOwnChat(chatId);
  const shown = and(chat, shownInChatFilter);
  const listed = and(shown, NO_REACTION);
  const earliest = `SELECT min(time) FROM ${BY_TIME} WHERE ${listed.sql} AND id >= ?`;
  const since = where(`time >= (${earliest})`, ...listed.params, fromId);
  const messages = newestFirst(and(listed, since), NO_LIMIT);
  return assemble(withHasOlder(messages, listed), isOneToOne(chatId) ? callLogs(chat) : NO_LOGS);
}

/** Cuts by time, or late messages would fall between two pages; by id only if the anchor is gone. */
async function olderThan(chat: Filter, id: number, pageSize: number): Promise<MessageRecord[]> {
  const anchor = await readRow<{ time: string }>(
    `SELECT time FROM messages WHERE id = ? AND ${chat.sql}`,
    [id, ...chat.params],
  );
  const older = anchor ? where("time < ?", anchor.time) : where("id < ?", id);
  return newestFirst(and(chat, older), pageSize);
}

/** The page before the oldest message held, whose `id` is `beforeId`. */
export function loadMoreMessages(
  chatId: string,
  beforeId: number,
  pageSize: number,
): Promise<MessagePage> {
  const chat = inOwnChat(chatId);
  return assemble(withHasOlder(olderThan(chat, beforeId, pageSize), chat), callLogs(chat));
}

export function getMessagesByPaging(
  chatId: string,
  beforeId: number,
  limit: number,
): Promise<MessageRecord[]> {
  const older = and(inOwnChat(chatId), shownInChatFilter, where("id < ?", beforeId));
  return listMessages(older, { rest: `ORDER BY created DESC LIMIT ${Math.trunc(limit)}` });
}

/** A message's place in its chat, the newest being 0; -1 when the chat doesn't show it. */
export async function getRepliedMessageIndex(chatId: string, time: string): Promise<number> {
  const { sql, params } = and(inOwnChat(chatId), shownInChatFilter, NO_REACTION);
  const place = `SELECT iif(min(time) = ?, count(DISTINCT time) - 1, -1)
    FROM ${BY_TIME} WHERE ${sql} AND time >= ?`;
  return tolerate("Looking for a quoted message", readCount(place, [time, ...params, time]), -1);
}

/** The messages that ran out in one chat, or without one in every group. */
export function getExpiredGroupBubbleMessages(chatId?: string): Promise<MessageRecord[]> {
  const account = currentAccount();
  const chats = chatId ? inChat(account, chatId) : and(ofAccount(account), IN_GROUP);
  const expired = and(chats, DISAPPEARING, where(RAN_OUT, getAccurateTime()));
  return listMessages(expired, { index: "disappearing" });
}

/** Blanks a disappearing message that has run out. */
export async function updateMessageIsSeenBit(key: MessageKey): Promise<void> {
  const finished = { ...BLANKED, isMsgSent: true, isBubbleTimerFinished: true };
  await setColumnsQuietly(finished, byKey(currentAccount(), key));
  await wipeTraces(Number(key.created) || 0);
}

const THUMBNAIL_FOLDER = "YarvoThumbs/";

/** A path outside the thumbnail folder is not kept. */
export async function updateVideoThumbnailPathByCreated(
  key: MessageKey,
  path: string,
): Promise<void> {
  const [, name] = path.split(THUMBNAIL_FOLDER);
  if (name) await extendMetaData(key, EMsgTypes.video, { thumbPath: THUMBNAIL_FOLDER + name });
}

export async function markMediaOpened(key: MessageKey): Promise<void> {
  const account = currentAccount();
  const message = await findMessage(byKey(account, key), { index: "byKey" });
  if (!message) return;
  const metaData = { ...message.metaData, mediaOpened: true };
  await setColumns({ metaData }, and(byKey(account, message), ALIVE, ifFleeting(message)));
}

/** Stores how far the transfer of a message's file has come, in per cent. */
export function updateMessagebyTime(
  progress: MessageKey & { mediaProgress: number },
): Promise<void> {
  const { mediaProgress } = progress;
  return setColumnsQuietly({ mediaProgress }, byKey(currentAccount(), progress));
}

export function deleteMediaHashFromMessage(key: MessageKey): Promise<void> {
  return setColumnsQuietly({ mediaHash: null }, byKey(currentAccount(), key));
}

const FIXED_FILES = ["Yarvo/thumbnail-Yarvo.png", "Yarvo/YARVO_GARBAGE.txt"];

export function getAccountMediaMessages(account: string): Promise<MessageRecord[]> {
  return selectMessages(mediaOnPhone(account));
}

/** Every file that any account still needs. What isn't listed may be swept away. */
export async function getAppMedia(): Promise<string[]> {
  const [media, portraits] = await Promise.all([
    pathsIn(and(typeHas("ownsFiles"))),
    readRows<{ thumbLocalUrl: string }>(
      `SELECT thumbLocalUrl FROM conversations WHERE isGroup = 1 AND thumbLocalUrl <> ''
       UNION ALL SELECT thumbLocalUrl FROM user WHERE thumbLocalUrl <> ''`,
    ),
  ]);
  const portraitPaths = portraits.map(({ thumbLocalUrl }) => visualContentOf(thumbLocalUrl).path);
  return [...media, ...portraitPaths, ...FIXED_FILES];
}

export function getAllMessages(): Promise<MessageRecord[]> {
  return listMessages(ofAccount(currentAccount()));
}
