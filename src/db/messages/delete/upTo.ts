/** Erasing a chat, or all of them, up to a stamp. Twice or late, it takes nothing that came after. */
import { tolerate } from "@/core/debugLog";
import { getAccurateTime, getUniqueMessageTime, keepStampsAfter } from "@/core/time/clock";
import type { SqlStatement } from "@/device";
import { EMsgTypes } from "@/wire/enums";
import { boundedTime, CALL_TIMES_DIFFER_BY_MS, isPlausible } from "@/wire/time";
import { conversationMemory } from "../../conversations/cache";
import { absorbRow } from "../../conversations/change";
import { removeLastMessageForChatInPreferences } from "../../conversations/entries";
import { chatIdsOf, forgetChat } from "../../conversations/forget";
import { setLastMessageOnMessageDelete } from "../../conversations/lastMessage";
import { unpinErased } from "../../conversations/pins";
import { getConversationsCountbyId } from "../../conversations/unread";
import { findRow, findRows, readCount, readRows, writeAll } from "../../engine/execute";
import { deleteStatement } from "../../engine/statements";
import { MY_LAST_MESSAGE_PREFIX } from "../../settings/settings";
import {
  and,
  CALL,
  type Filter,
  inChat,
  ofAccount,
  typeHas,
  typeIn,
  WRITTEN_NOTE,
  where,
} from "../filter";
import { chatRemoval } from "./files";
import { ALL_CHATS, NEVER_BACK, WRITTEN_AT } from "./markers";
import { removeAheadOfFiles } from "./remove";

export interface Erasure {
  /** What was written up to this moment goes, and is not taken in again. */
  upTo: number;
  /**
   * For oneself: how far the erasing device had come. What is on its way was never seen, so it wasn't meant.
   * Without it, nothing that was written up to `upTo` is taken in any more.
   */
  seenUpTo?: number | undefined;
  /** It was made on another device, which never had what waits here to be sent, nor what came later. */
  madeElsewhere?: boolean;
  /** The chat stays listed although nothing is left in it. */
  keepsChat?: boolean;
}

const SHOWN = typeHas("shown");
const SETTING = typeHas("setting");
/** It has a row while it is the chat's preview. */
const REACTION = typeIn([EMsgTypes.reaction]);

const messagesIn = (chatId: string, account: string) =>
  chatId === ALL_CHATS ? ofAccount(account) : inChat(account, chatId);

function newestOf({ sql, params }: Filter): Promise<number> {
  const newest = readCount(`SELECT max(${WRITTEN_AT}) FROM messages WHERE ${sql}`, params);
  return tolerate("Dating the newest message", newest, 0);
}

/**
 * For an erasure that is made here: now, or later if a message here is dated so. Never the same twice, nor
 * that of a message: the event that tells of it has it for an id, and the server ignores what it knows.
 */
export async function stampErasure(account: string, chatId = ALL_CHATS): Promise<number> {
  const newest = await newestOf(messagesIn(chatId, account));
  keepStampsAfter(boundedTime(newest, getAccurateTime()));
  return Math.max(newest + 1, getUniqueMessageTime());
}

/** A note to self shows no sent mark. Until it has left, its copy is in the socket's queue. */
const IS_QUEUED = `created IN (
  SELECT ifnull(iif(json_valid(eventData), eventData ->> '$.message.created', ''), '')
  FROM pendingSocketEvents WHERE eventFor = ?)`;

const isntWaiting = (account: string) =>
  where(`(isMine IS NOT 1 OR isMsgSent = 1 OR ${WRITTEN_NOTE} AND NOT ${IS_QUEUED})`, account);

/** The notes to self that no other device has yet. None in any other chat. */
export async function getQueuedNotes(account: string, chatId: string): Promise<string[]> {
  const queued = and(inChat(account, chatId), WRITTEN_NOTE, where(IS_QUEUED, account));
  const sql = `SELECT created FROM messages WHERE ${queued.sql}`;
  return (await readRows<{ created: string }>(sql, queued.params)).map(({ created }) => created);
}

const HAS_AUTHOR = "ifnull(user, '') <> ''";

/** When the newest message that has passed the server was written. */
export function getLastExchange(account: string, chatId = ALL_CHATS): Promise<number> {
  return newestOf(and(messagesIn(chatId, account), HAS_AUTHOR, isntWaiting(account)));
}

/** What the other device had, and the notices that each device writes for itself. */
function wasThere({ upTo, seenUpTo = upTo }: Erasure, account: string): Filter {
  const cameLater = `${HAS_AUTHOR} AND ${SHOWN} AND ${SETTING} IS NOT 1 AND ${WRITTEN_AT} > ? + iif(${CALL}, ?, 0)`;
  return and(isntWaiting(account), where(`NOT (${cameLater})`, seenUpTo, CALL_TIMES_DIFFER_BY_MS));
}

/** A stamp that can't have come yet counts as now, or it would silence the chat until then. */
function limitsOf(erasure: Erasure) {
  const upTo = boundedTime(erasure.upTo, getAccurateTime());
  const seenUpTo = Math.min(erasure.seenUpTo ?? upTo, upTo);
  return { upTo, keptOutUpTo: erasure.seenUpTo === undefined ? upTo : 0, seenUpTo };
}

/** Holds unless an erasure as late has been carried out, and has let nothing in that this one means. */
function isNew(chatId: string, erasure: Erasure, account: string): Filter {
  const { upTo, keptOutUpTo, seenUpTo } = limitsOf(erasure);
  return where(
    `NOT EXISTS (SELECT 1 FROM erasures WHERE erasedFor = ? AND chatId IN (?, ?)
       AND upTo >= ? AND keptOutUpTo >= ? AND max(keptOutUpTo, seenUpTo) >= ?)`,
    ...[account, chatId, ALL_CHATS, upTo, keptOutUpTo, seenUpTo],
  );
}

const deletion = (table: string, { sql, params }: Filter) => ({
  sql: `DELETE FROM ${table} WHERE ${sql}`,
  params,
});

const COVERED = "upTo <= ? AND keptOutUpTo <= ? AND seenUpTo <= ?";

function record(chatId: string, erasure: Erasure, account: string): SqlStatement[] {
  const { upTo, keptOutUpTo, seenUpTo } = limitsOf(erasure);
  keepStampsAfter(upTo);
  const marks = and(
    where("erasedFor = ?", account),
    chatId !== ALL_CHATS && where("chatId = ?", chatId),
  );
  // When a setting of the chat was chosen is still asked: an earlier choice may be on its way.
  const ofMessages = chatId !== ALL_CHATS && "CAST(messageId AS INTEGER) > 0";
  const covered = and(marks, ofMessages, where("CAST(messageId AS INTEGER) < ?", keptOutUpTo));
  return [
    // It says all that these said, and leaves no list of whom the account wrote to. That of one chat goes
    // with a self-destruct, which still needs the ids.
    chatId === ALL_CHATS
      ? deletion("erasedMessages", covered)
      : {
          sql: `UPDATE OR REPLACE erasedMessages SET author = '' WHERE ${covered.sql} AND author <> ''`,
          params: covered.params,
        },
    deletion("erasures", and(marks, where(COVERED, upTo, keptOutUpTo, seenUpTo))),
    {
      sql: `INSERT INTO erasures (erasedFor, chatId, upTo, keptOutUpTo, seenUpTo)
        VALUES (?, ?, ?, ?, ?) ${NEVER_BACK}`,
      params: [account, chatId, upTo, keptOutUpTo, seenUpTo],
    },
  ];
}

/**
 * "removed" when nothing newer was in the chat, so that it went too; "unlisted" when somebody has
 * written in it as it went, and found it in the cache.
 */
export type ErasureOutcome = "removed" | "unlisted" | "emptied" | "repeated";

/** It writes before it waits, so it can share a commit with the event that tells of it. */
export async function eraseChatUpTo(
  chatId: string,
  erasure: Erasure,
  account: string,
): Promise<ErasureOutcome> {
  const chat = inChat(account, chatId);
  const fresh = isNew(chatId, erasure, account);
  // On a device that hears of it later, a setting that was changed since opens no chat.
  const isEmpty = where(
    `NOT EXISTS (SELECT 1 FROM messages WHERE ${chat.sql} AND ${SETTING} IS NOT 1)`,
    ...chat.params,
  );
  // Nor does a reaction to what goes.
  const lastReaction = and(
    chat,
    REACTION,
    where(
      `NOT EXISTS (SELECT 1 FROM messages WHERE ${chat.sql} AND ${SETTING} IS NOT 1 AND NOT ${REACTION})`,
      ...chat.params,
    ),
  );
  const ofNoMessage = where(
    `reactionFor = ? AND conversationId = ?
     AND NOT EXISTS (SELECT 1 FROM messages WHERE ${chat.sql} AND created = reactions.messageId)`,
    ...[account, chatId, ...chat.params],
  );
  const lastSent = where(
    "settingFor = ? AND settingName = ?",
    account,
    MY_LAST_MESSAGE_PREFIX + chatId,
  );
  const chatRow = where("isChatFor = ? AND chatId = ?", account, chatId);

  // First, so that no kill leaves the words behind in the list.
  removeLastMessageForChatInPreferences(chatId, account);
  try {
    const [wasNew] = await Promise.all([
      readCount(`SELECT ${fresh.sql}`, fresh.params),
      removeAheadOfFiles(
        and(
          chat,
          where(`${WRITTEN_AT} <= ?`, erasure.upTo),
          erasure.madeElsewhere && wasThere(erasure, account),
          fresh,
        ),
        limitsOf(erasure).keptOutUpTo,
        deletion("messages", and(lastReaction, fresh)),
        deletion("reactions", and(ofNoMessage, fresh)),
        deletion("settings", and(lastSent, fresh)),
        ...(erasure.keepsChat
          ? []
          : [
              ...chatRemoval(and(chatRow, isEmpty, fresh)),
              unpinErased(chatId, erasure.upTo, account),
            ]),
        ...record(chatId, erasure, account),
      ),
    ]);
    if (!wasNew) return "repeated";
    const left = await findRow("conversations", { isChatFor: account, chatId });
    if (left) {
      absorbRow(conversationMemory(account), left, ["chatPinTime"]);
      return "emptied";
    }
  } finally {
    await setLastMessageOnMessageDelete(chatId, account);
    await getConversationsCountbyId(chatId, account);
  }
  await forgetChat(chatId, account);
  return (await readCount(`SELECT ${isEmpty.sql}`, isEmpty.params)) ? "removed" : "unlisted";
}

export async function isErasedUpTo(upTo: number, account: string): Promise<boolean> {
  const { sql, params } = isNew(ALL_CHATS, { upTo }, account);
  return !(await readCount(`SELECT ${sql}`, params));
}

/** Closes every chat of the account, also those that aren't here, once they have been erased. */
export async function recordErasureOfAll(erasure: Erasure, account: string): Promise<void> {
  await writeAll(record(ALL_CHATS, erasure, account));
}

/**
 * For chats that went from this phone alone after all. What is delivered again stays out, and a backup
 * that another phone has made since may bring them back.
 */
export async function reopenAll(account: string): Promise<void> {
  const sql = "UPDATE erasures SET upTo = 0 WHERE erasedFor = ? AND chatId = ?";
  await writeAll([{ sql, params: [account, ALL_CHATS] }]);
}

/** The record comes last, so that a repeat finishes a run that was cut short. */
export async function eraseAllChatsUpTo(upTo: number, account: string): Promise<void> {
  for (const chatId of await chatIdsOf(account)) await eraseChatUpTo(chatId, { upTo }, account);
  await recordErasureOfAll({ upTo }, account);
}

/** The chat's own, and the one of all chats, which names none. */
export async function getErasuresOf(chatId: string, account: string) {
  const erasures = [chatId, ALL_CHATS].map((of) =>
    findRow("erasures", { erasedFor: account, chatId: of }),
  );
  return (await Promise.all(erasures)).flatMap((erasure) => erasure ?? []);
}

/** Once the clock has been set: what was stamped while it ran ahead must not silence a chat. */
export async function dropFutureErasures(account: string): Promise<void> {
  const erasures = await findRows("erasures", { erasedFor: account });
  const now = getAccurateTime();
  await writeAll(
    erasures
      .filter(({ upTo, keptOutUpTo }) => !isPlausible(Math.max(upTo, keptOutUpTo), now))
      .map(({ chatId }) => deleteStatement("erasures", { erasedFor: account, chatId })),
  );
}
