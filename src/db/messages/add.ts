import { isChatInSight } from "@/core/chats/chatInSight";
import { getAccurateTime, keepStampsAfter } from "@/core/time/clock";
import type { SqlStatement } from "@/device";
import { hasTrait } from "@/wire/messageTypes";
import { normaliseNumber } from "@/wire/numbers";
import { type MessageDraft, type MessageRecord, messageFrom } from "@/wire/records/message";
import { boundedTime, isPlausible } from "@/wire/time";
import { patchCachedConversation } from "../conversations/cache";
import {
  getLastMessageForChatInPreferences,
  setLastMessageForChatInPreferences,
} from "../conversations/entries";
import { requireAccount } from "../engine/account";
import { writeAll } from "../engine/execute";
import { insertStatement, pickColumns } from "../engine/statements";
import { dbPorts } from "../ports";
import { arrivalFlags, countsAsNews, movesChatUp, startsAnotherDay } from "./arrival";
import { storedContent } from "./content";
import { wasErased } from "./delete/markers";
import type { Filter } from "./filter";
import { mergeRedelivery } from "./redelivery";
import { jsonColumn } from "./rows";
import { fieldsWritten } from "./written";

export interface AddMessageOptions {
  /** Takes the day banner from the message; for a batch whose banners are already worked out. */
  bannerFromRecord?: boolean;
  /** An answered call doesn't make its chat unread. */
  callNotMissed?: boolean;
  /** The account that the caller's own operation began with. */
  account?: string;
  /** A message that wasn't sent from here isn't stored while this condition holds. */
  unless?: Filter;
}

const STORED = fieldsWritten("stored");

interface Circumstances extends AddMessageOptions {
  account: string;
  callNotMissed: boolean;
  /** Somebody reads the chat at this moment. */
  isInSight: boolean;
}

function prepare(
  draft: MessageDraft,
  previousTime: string | undefined,
  options: Circumstances,
): MessageRecord {
  const user = normaliseNumber(draft.user ?? "");
  const message = messageFrom({ ...draft, user, content: storedContent({ ...draft, user }) });
  return {
    ...message,
    ...arrivalFlags(message, options),
    isMessageFor: options.account,
    isMessageDelivered: true,
    isViewOnce: message.metaData.viewOnce === true,
    showDayChangeBanner: options.bannerFromRecord
      ? message.showDayChangeBanner
      : startsAnotherDay(message.time, previousTime),
  };
}

function insertUnlessStored(message: MessageRecord, otherwise?: Filter): SqlStatement {
  const values = {
    ...pickColumns(message, STORED),
    user: message.user || null,
    isMessageDelivered: true,
    deliveredTime: message.isMine ? null : getAccurateTime(),
    metaData: jsonColumn(message.metaData),
    imageMetaData: jsonColumn(message.imageMetaData),
    reactions: jsonColumn(message.reactions),
    mediaHash: message.mediaHash || null,
    nmk: message.nmk || null,
  };
  // The condition is part of the insert itself, so that no erasure can come between the question and the write.
  const isDelivered = !message.isMine || message.myOwnSyncMessage;
  const unless = isDelivered ? wasErased(message, message.isMessageFor) : otherwise;
  return insertStatement("messages", values, { onConflict: "ignore", unless });
}

/**
 * A message that was held up stands above those that were written here meanwhile: it neither
 * becomes the chat's preview nor moves the chat in the list. A message from a clock that ran ahead
 * holds nothing back.
 */
function standsBelow(shown: Pick<MessageRecord, "time"> | null) {
  const time = Number(shown?.time ?? 0);
  const isInTheWay = isPlausible(time, getAccurateTime());
  return (message: MessageRecord) => !isInTheWay || Number(message.time) >= time;
}

function moveChatUp({ time, isMessageFor, conversationId }: MessageRecord): SqlStatement {
  return {
    sql: "UPDATE conversations SET updated = ? WHERE isChatFor = ? AND chatId = ?",
    params: [time, isMessageFor, conversationId],
  };
}

/** Must follow the insert directly: `changes()` tells whether that stored anything. */
function moveChatUpIfStored(message: MessageRecord): SqlStatement {
  const { sql, params } = moveChatUp(message);
  return { sql: `${sql} AND changes() > 0`, params };
}

/** One commit and one trip to the engine. The chat moves up with `newest`, if that is stored. */
async function insertAll(
  messages: readonly MessageRecord[],
  newest: MessageRecord | undefined,
  unless?: Filter,
) {
  const moves = newest ? [moveChatUpIfStored(newest)] : [];
  const behindNewest = newest ? messages.indexOf(newest) + 1 : 0;
  const inserts = messages.map((message) => insertUnlessStored(message, unless));
  const results = await writeAll(inserts.toSpliced(behindNewest, 0, ...moves));
  const inserted = results.toSpliced(behindNewest, moves.length);
  return messages.map((message, index) => ({ message, ...inserted[index] }));
}

type AddResult = "stored" | "alreadyStored";

/**
 * Stores messages of one chat, oldest first, and the chat's new place in the list. A message that the
 * same author already has under that id stays one message, and one that was erased here stays gone: both
 * count as already stored.
 */
export async function addMessages(
  drafts: readonly MessageDraft[],
  options: AddMessageOptions = {},
): Promise<AddResult[]> {
  const account = options.account || requireAccount();
  const chatId = drafts[0]?.conversationId ?? "";
  const shown = getLastMessageForChatInPreferences(chatId, account);
  const isNews = standsBelow(shown);
  const movesUp = (message: MessageRecord) => movesChatUp(message.type) && isNews(message);
  const { callNotMissed = false } = options;
  const isInSight = isChatInSight(chatId, account);
  const circumstances = { ...options, account, callNotMissed, isInSight };
  const messages = drafts.map((draft, index) =>
    prepare(draft, drafts[index - 1]?.time ?? shown?.time, circumstances),
  );
  // The row of a large group is long, so it is written for the newest alone.
  const newest = messages.findLast(movesUp);
  // What is written here next may answer these, and two clocks never quite agree.
  if (newest) keepStampsAfter(boundedTime(Number(newest.time), getAccurateTime()));
  const inserts = await insertAll(messages, newest, options.unless);
  const stored = inserts.filter(({ rowsAffected }) => rowsAffected);
  const last = stored.findLast(
    ({ message }) => !hasTrait(message.type, "setting") && isNews(message),
  );
  if (last)
    setLastMessageForChatInPreferences(chatId, { ...last.message, id: last.insertId }, account);
  const moved = stored.findLast(({ message }) => movesUp(message));
  if (moved) patchCachedConversation(chatId, { updated: moved.message.time }, account);
  // The newest was here already, and some before it weren't.
  if (moved && moved.message !== newest) await writeAll([moveChatUp(moved.message)]);
  if (isInSight && stored.some(({ message }) => countsAsNews(message, circumstances))) {
    dbPorts.tellRead(chatId);
  }

  const repeated = inserts.filter(({ rowsAffected }) => !rowsAffected);
  await Promise.all(repeated.map(({ message }) => mergeRedelivery(account, message)));
  return inserts.map(({ rowsAffected }) => (rowsAffected ? "stored" : "alreadyStored"));
}

export async function addMessage(
  draft: MessageDraft,
  options?: AddMessageOptions,
): Promise<AddResult> {
  const [result] = await addMessages([draft], options);
  return result ?? "alreadyStored";
}
