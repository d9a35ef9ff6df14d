/**
 * Erases a chat, or all of them, up to a stamp. An erasure that comes twice or late takes nothing
 * that came after the stamp.
 */
import { isStoringIn, noteErasure } from "@/core/erasedSince";
import { createChatID } from "@/wire/chatId";
import { EMsgTypes } from "@/wire/enums";
import { conversationMemory } from "../../conversations/cache";
import { absorbRow } from "../../conversations/change";
import { removeLastMessageForChatInPreferences } from "../../conversations/entries";
import { chatIdsOf, forgetChat, forgetUnsent, hasUnsent } from "../../conversations/forget";
import { erasedUpTo, unpinErased } from "../../conversations/pins";
import { forgetProtections, keepProtections } from "../../conversations/protections";
import { getConversationsCountbyId } from "../../conversations/unread";
import { findRow, readCount, readRows, writeAll } from "../../engine/execute";
import { TOMBSTONE, UNSENT } from "../../schema/tables/messageIndexes";
import { MY_LAST_MESSAGE_PREFIX } from "../../settings/settings";
import {
  and,
  type Filter,
  inChat,
  isWithout,
  noneOf,
  ofAccount,
  REACTED_TO,
  REACTION,
  typeIn,
  where,
} from "../filter";
import { setLastMessageOnMessageDelete } from "../lastMessage";
import { removal } from "../rows";
import {
  type Erasure,
  getErasuresOf,
  isNew,
  limitsOf,
  record,
  recordErasureOfAll,
} from "./erasures";
import { chatRemoval } from "./files";
import { markersForNamed, WRITTEN_AT } from "./markers";
import { isNamed, isntMissed, NO_SETTING, wasThere } from "./reach";
import { removeAheadOfFiles } from "./remove";

/** On a device that hears of it later, a setting that was changed since opens no chat, nor does a friend's new key. */
const SOMEBODY_WROTE = `(${NO_SETTING} AND NOT ${typeIn([EMsgTypes.keyChanged])})`;
/** The account's other devices have never heard of what was taken back before it left. */
const TAKEN_BACK_UNSENT = `(${TOMBSTONE} AND ${UNSENT} AND sentTime IS NULL)`;
/** Whether an erased chat stays listed, on every device alike. */
const isEmpty = (chat: Filter) => isWithout(chat, SOMEBODY_WROTE, `${TAKEN_BACK_UNSENT} IS NOT 1`);

/** What goes with the messages of a chat, each with its table. */
function leftoversOf(chatId: string, account: string) {
  const chat = inChat(account, chatId);
  // A reaction to what goes opens no chat either.
  const newsOfReactions = and(chat, REACTION, {
    sql: `ifnull(${REACTED_TO}, '') NOT IN (SELECT created FROM messages WHERE ${chat.sql})`,
    params: chat.params,
  });
  const ofNoMessage = and(
    where("reactionFor = ? AND conversationId = ?", account, chatId),
    isWithout(chat, "created = reactions.messageId"),
  );
  const lastSent = where(
    "settingFor = ? AND settingName = ?",
    ...[account, MY_LAST_MESSAGE_PREFIX + chatId],
  );
  return [
    [newsOfReactions, "messages"],
    [ofNoMessage, "reactions"],
    [lastSent, "settings"],
  ] as const;
}

/**
 * "removed" when nothing newer was in the chat, so that it went too; "unlisted" when it has a newer draft,
 * or somebody found it in the cache and wrote in it while it was being removed.
 */
export type ErasureOutcome = "removed" | "unlisted" | "emptied" | "repeated";

/** What the removal of messages up to a stamp brings with it. */
function changesWith(chatId: string, erasure: Erasure, account: string, fresh?: Filter) {
  const chat = inChat(account, chatId);
  const chatRow = where("isChatFor = ? AND chatId = ?", account, chatId);
  const emptied = and(chatRow, isEmpty(chat), fresh);
  const unlisting = [
    ...(erasure.isOthers
      ? keepProtections(emptied)
      : [forgetProtections(chatId, account, erasure.upTo)]),
    ...chatRemoval(emptied),
    unpinErased(chatId, erasure.upTo, account),
  ];
  return [
    ...leftoversOf(chatId, account).map(([rows, table]) => removal(and(rows, fresh), table)),
    ...(erasure.keepsChat ? [] : unlisting),
  ];
}

/** False for a repeat. It writes before it waits. */
async function eraseIfNew(chatId: string, erasure: Erasure, account: string): Promise<boolean> {
  const fresh = isNew(chatId, erasure, account);
  const erased = and(
    inChat(account, chatId),
    where(`${WRITTEN_AT} <= ?`, erasure.upTo),
    isntMissed(erasure),
    erasure.madeElsewhere && wasThere(erasure, account),
    fresh,
  );
  const [wasNew] = await Promise.all([
    readCount(`SELECT ${fresh.sql}`, fresh.params),
    removeAheadOfFiles(
      erased,
      limitsOf(erasure).keptOutUpTo,
      ...changesWith(chatId, erasure, account, fresh),
      ...record(chatId, erasure, account),
      ...(erasure.had?.length ? [markersForNamed(erasure.had, chatId, account)] : []),
    ),
  ]);
  return wasNew > 0;
}

/**
 * This device may have erased the chat at the same time, or later, and received only since then what the
 * other one had. False if there is nothing of that.
 */
async function eraseNamed(chatId: string, erasure: Erasure, account: string): Promise<boolean> {
  if (!erasure.had?.length) return false;
  const named = and(inChat(account, chatId), isNamed(erasure));
  const sql = `SELECT count(*) FROM messages WHERE ${named.sql}`;
  if (!(await readCount(sql, named.params))) return false;
  await removeAheadOfFiles(named, 0, ...changesWith(chatId, erasure, account));
  return true;
}

const eraseMessages = async (chatId: string, erasure: Erasure, account: string) =>
  (await eraseIfNew(chatId, erasure, account)) || eraseNamed(chatId, erasure, account);

/** For an erasure that has failed. Its commit may have held all the same. */
async function isRecorded(chatId: string, erasure: Erasure, account: string): Promise<boolean> {
  const { sql, params } = isNew(chatId, erasure, account);
  return !(await readCount(`SELECT ${sql}`, params));
}

/** Writes before its first wait, so that it can share a commit with the event that tells of the erasure. */
export async function eraseChatUpTo(
  chatId: string,
  erasure: Erasure,
  account: string,
): Promise<ErasureOutcome> {
  // The preview goes first, so that no kill leaves the words behind in the list.
  removeLastMessageForChatInPreferences(chatId, account);
  try {
    const erasing = eraseMessages(chatId, erasure, account);
    // Another device of the account never takes what waits here to be sent.
    if (!erasure.madeElsewhere) {
      const outcome = erasing.catch(() => isRecorded(chatId, erasure, account));
      noteErasure(outcome, account, { chatId, upTo: erasure.upTo });
    }
    if (!(await erasing)) return "repeated";
    const left = await findRow("conversations", { isChatFor: account, chatId });
    if (left) {
      absorbRow(conversationMemory(account), left, ["chatPinTime"]);
      return "emptied";
    }
  } finally {
    await setLastMessageOnMessageDelete(chatId, account);
    await getConversationsCountbyId(chatId, account);
  }
  return forgetRemoved(chatId, limitsOf(erasure).upTo, account);
}

/** For a chat whose row has gone. */
async function forgetRemoved(
  chatId: string,
  upTo: number,
  account: string,
): Promise<"removed" | "unlisted"> {
  const hasNewerDraft = await forgetChat(chatId, account, upTo);
  const { sql, params } = isEmpty(inChat(account, chatId));
  const isOver = !hasNewerDraft && (await readCount(`SELECT ${sql}`, params)) > 0;
  return isOver ? "removed" : "unlisted";
}

/**
 * Chats that were erased and begun anew, though nobody's words are in them. Not those that the server has `listed`, nor the
 * note to self, of which it knows nothing.
 */
export async function getChatsBegunInVain(
  listed: readonly string[],
  account: string,
): Promise<string[]> {
  const { sql, params } = and(
    where("isChatFor = ? AND isGroup IS NOT 1", account),
    noneOf("chatId", [...listed, createChatID(account, account)]),
    `(${erasedUpTo("isChatFor", "conversations.chatId")}) > 0`,
    isEmpty(where("isMessageFor = isChatFor AND conversationId = chatId")),
  );
  const chats = await readRows<{ chatId: string }>(
    `SELECT chatId FROM conversations WHERE ${sql}`,
    params,
  );
  return chats.map(({ chatId }) => chatId).filter((chatId) => !hasUnsent(chatId, account));
}

/** Takes such a chat off the list, unless somebody has written in it meanwhile, or is sending a file there. */
export async function unlistEmpty(chatId: string, account: string): Promise<ErasureOutcome> {
  const erasures = await getErasuresOf(chatId, account);
  const upTo = Math.max(0, ...erasures.map((erasure) => erasure.upTo));
  if (hasUnsent(chatId, account) || isStoringIn(chatId, account)) return "repeated";
  await writeAll(changesWith(chatId, { upTo, isOthers: true }, account));
  const isLeft = await findRow("conversations", { isChatFor: account, chatId });
  return isLeft ? "repeated" : forgetRemoved(chatId, upTo, account);
}

async function eraseEach(upTo: number, account: string): Promise<void> {
  for (const chatId of await chatIdsOf(account)) {
    // First, since a chat that is found empty or erased already keeps its drafts.
    await forgetUnsent(chatId, account);
    await eraseChatUpTo(chatId, { upTo }, account);
  }
  await recordErasureOfAll({ upTo }, account);
}

/**
 * For a reverse PIN, which leaves no draft, however new. The erasure itself is recorded last, so that a repeat
 * finishes a run that was cut short.
 */
export function eraseAllChatsUpTo(upTo: number, account: string): Promise<void> {
  const erasing = eraseEach(upTo, account);
  noteErasure(erasing, account, { upTo });
  return erasing;
}

/** The chats in which somebody wrote by then. */
export async function getChatsWrittenBy(upTo: number, account: string): Promise<string[]> {
  const { sql, params } = and(
    ofAccount(account),
    where(`${WRITTEN_AT} <= ?`, upTo),
    SOMEBODY_WROTE,
  );
  const chats = await readRows<{ conversationId: string }>(
    `SELECT DISTINCT conversationId FROM messages WHERE ${sql}`,
    params,
  );
  return chats.map(({ conversationId }) => conversationId);
}
