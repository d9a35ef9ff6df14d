import { isChatInSight } from "@/core/chats/chatInSight";
import { getAccurateTime } from "@/core/time/clock";
import { unwrapJson } from "@/wire/json";
import type { MessageKey, MessageRecord } from "@/wire/records/message";
import { currentAccount } from "../engine/account";
import { write, writeAll } from "../engine/execute";
import { AWAITING_REPORT } from "../schema/tables/messageIndexes";
import {
  aboutToBeSent,
  and,
  byKey,
  CALL,
  type Filter,
  IN_GROUP,
  inChat,
  MINE,
  oneOf,
  typeHas,
  where,
} from "./filter";
import { setLastMessageOnMessageDelete } from "./lastMessage";
import { findMessage, messagesBy, setColumns, setColumnsQuietly, setStatement } from "./rows";

/** A friend's word about own messages of one chat; `content` holds their ids. */
export interface Report<Ids> {
  conversationId: string;
  content: Ids;
}

/** Only these may ever show as sent or delivered: the others still have to go out. */
export const ACCEPTED = "(isMsgSent = 1 OR sentTime IS NOT NULL)";

export function own({ conversationId, created }: MessageKey, account = currentAccount()): Filter {
  return and(byKey(account, { conversationId, created }), MINE);
}

export function updateMessgeSentTime(key: MessageKey, account?: string): Promise<void> {
  return setColumns({ sentTime: getAccurateTime() }, own(key, account));
}

export function updateOnlyOneMessageByCreated(key: MessageKey, account?: string): Promise<void> {
  return setColumns({ isMsgSent: true, isLastMessageSent: true }, own(key, account));
}

export function updateMessageSentStatusByMessageId(key: MessageKey): Promise<void> {
  return setColumnsQuietly({ isMsgSent: true }, own(key));
}

interface DeliveryReport extends Report<string> {
  created: string;
  /**
   * The ids of messages that came together with the reported one. Without them, all that was sent
   * before it came too.
   */
  cameWith?: readonly string[] | undefined;
}

/**
 * The reported messages are delivered, and no others: the server lets fall what somebody writes whom his
 * friend has blocked. The marker never moves back.
 */
export async function updateMessageLastDelivered(
  { conversationId, content, created, cameWith }: DeliveryReport,
  account = currentAccount(),
): Promise<void> {
  const reportedAt = Number(created) || getAccurateTime();
  const writtenAt = Number(content);
  if (!writtenAt) return;

  const awaiting = and(inChat(account, conversationId), AWAITING_REPORT);
  const earlier = and(awaiting, where("CAST(created AS INTEGER) < ?", writtenAt));
  const covered = and(earlier, ACCEPTED, cameWith && oneOf("created", cameWith));
  const reported = own({ conversationId, created: content }, account);
  const noLaterMarker = where(
    `NOT EXISTS (SELECT 1 FROM ${messagesBy("awaitingReport")} WHERE ${awaiting.sql}
       AND isLastMessageDelivered = 1 AND CAST(created AS INTEGER) > ?)`,
    ...awaiting.params,
    writtenAt,
  );
  const passed = { lastDelivered: reportedAt, isLastMessageDelivered: false };
  await writeAll([
    setStatement(passed, covered, "awaitingReport"),
    setStatement(
      { isLastMessageDelivered: false },
      and(earlier, "isLastMessageDelivered = 1"),
      "awaitingReport",
    ),
    setStatement(
      { lastDelivered: writtenAt, isLastMessageDelivered: true },
      and(reported, noLaterMarker),
    ),
    // A message that went out late is reported after the marker has moved on.
    setStatement(passed, and(reported, "lastDelivered IS NULL")),
  ]);
}

/**
 * The report may have waited while the phone was away, so it says when. Of several devices of the friend, the first to have
 * the message counts, in whatever order they are heard of, and however often.
 */
export function updateMessageDeliveredTime(
  chatId: string,
  createds: readonly string[],
  { reportedAt, account }: { reportedAt: number; account: string },
): Promise<void> {
  const reported = and(inChat(account, chatId), oneOf("created", createds), MINE);
  const isFirst = where("(deliveredTime IS NULL OR deliveredTime > ?)", reportedAt);
  return setColumns({ deliveredTime: reportedAt }, and(reported, isFirst), "byKey");
}

const RESENDABLE = typeHas("content");

/** Whoever has the chat before him sees what went wrong. For anybody else, its row in the list says so. */
const warning = (chatId: string, account: string) => ({
  dotBadge: !isChatInSight(chatId, account),
});

/** `content` is one id, a list of ids, or the JSON text of a list. */
export function updateMessageNotDelivered(
  { conversationId, content }: Report<string | readonly string[]>,
  account = currentAccount(),
): Promise<void> {
  const listed = unwrapJson(content);
  const createds = (Array.isArray(listed) ? listed : [content]).map(String);
  return setColumns(
    {
      isMediaDeliveryFailed: true,
      isMessageDelivered: false,
      ...warning(conversationId, account),
    },
    and(inChat(account, conversationId), oneOf("created", createds), MINE, RESENDABLE),
    "byKey",
  );
}

/** A message that somebody else wrote has lost its file. */
export function warnOfMessage(key: MessageKey, account: string): Promise<void> {
  return setColumns(warning(key.conversationId, account), byKey(account, key));
}

const refused = (chatId: string, account: string) => ({
  isMessageDelivered: false,
  ...warning(chatId, account),
});

/** The server wouldn't take it. Only what its author can send again is marked. */
export function updateMessageRefused(key: MessageKey, account: string): Promise<void> {
  return setColumns(refused(key.conversationId, account), and(own(key, account), RESENDABLE));
}

/** Gives up what has never left. What only a server that was put back has forgotten reached its readers then. */
export function refuseWaiting(chatId: string, account: string): Promise<void> {
  const isNew = "sentTime IS NULL";
  const waiting = and(inChat(account, chatId), aboutToBeSent(account), RESENDABLE, isNew);
  return setColumns(refused(chatId, account), waiting, "unsent");
}

/** Gives up the files that haven't gone up so far. They show as failed already. */
export function refuseFailedUploads(chatId: string, account: string): Promise<void> {
  const failed = and(inChat(account, chatId), aboutToBeSent(account), "isMediaUploadingFailed = 1");
  return setColumns(refused(chatId, account), failed, "unsent");
}

const WELL = { isMessageDelivered: true, isMediaDeliveryFailed: false, dotBadge: false };

export function updateIsMessageDeliveredOnResend(key: MessageKey, account?: string): Promise<void> {
  return setColumns(WELL, own(key, account));
}

/**
 * Marks a chat as read up to and including a message: everything that had been sent by the time
 * when that message was the last in the chat. A message that was written before but held up by its
 * author's line hasn't been seen. A call's notice may be held up too, though its reader has seen the call itself:
 * `callsUpTo` says when the last one that he has seen was noted here.
 */
export async function updateSeenUnreadTillMessageId(
  key: MessageKey,
  callsUpTo = "",
): Promise<void> {
  const account = currentAccount();
  const last = await findMessage(byKey(account, key), { index: "byKey" });
  // On the device where a message was written, it stood in the chat before it left.
  const isHeldUp = !last || last.myOwnSyncMessage;
  const seenUpTo = isHeldUp ? key.created : String(Math.max(Number(last.time), last.sentTime ?? 0));
  const unread = and(inChat(account, key.conversationId), "renderTime = 0");
  // The other device has had them for longer, and a purge is to take them from both at once.
  const seen = { renderTime: true, deliveredTime: null };
  const wasSeen = where(`(time <= ? OR ${CALL} AND created <= ?)`, seenUpTo, callsUpTo);
  return setColumns(seen, and(unread, wasSeen), "unread");
}

/** Gives an own message another place in its chat. The chat's row in the list follows. */
export async function updateMessageTime(
  key: MessageKey,
  time: string,
  account = currentAccount(),
): Promise<void> {
  await setColumns({ time }, own(key, account));
  await setLastMessageOnMessageDelete(key.conversationId, account);
}

const FAILED = `(isMessageDelivered = 0 OR isMediaDeliveryFailed = 1
  OR isMediaUploadingFailed = 1 AND isMsgSent IS NOT 1)`;

/**
 * Puts an own message, if it has failed, back among those that wait to be sent, as the last in its chat. It
 * keeps its id: it may have arrived all the same, and is known again by that.
 */
export async function queueMessageAgain(
  key: MessageKey,
  time: string,
  account?: string,
): Promise<void> {
  const failed = and(own(key, account), FAILED);
  // What a server that was put back hears again (`queueUnconfirmed`) goes to none in a group but those who were there.
  await setColumns({ sentTime: null }, and(failed, `(isMsgSent = 1 OR NOT (${IN_GROUP}))`));
  const unsent = { isMsgSent: false, lastDelivered: null, isMediaUploadingFailed: false };
  await setColumns({ time, ...unsent, ...WELL }, failed);
}

/** An own message has come from another device. Says whether it had failed here, and was sent again there since. */
export async function followResent(
  sent: MessageKey & Pick<MessageRecord, "time">,
  account: string,
): Promise<boolean> {
  const failed = and(own(sent, account), FAILED, where("time < ?", sent.time));
  const { sql, params } = setStatement({ time: sent.time, isMsgSent: true, ...WELL }, failed);
  return (await write(sql, params)).rowsAffected > 0;
}
