/**
 * Erases a chat, or all of them, up to a stamp. An erasure that comes twice or late takes nothing
 * that came after the stamp.
 */
import { noteErasure } from "@/core/erasedSince";
import { EMsgTypes } from "@/wire/enums";
import { conversationMemory } from "../../conversations/cache";
import { absorbRow } from "../../conversations/change";
import { removeLastMessageForChatInPreferences } from "../../conversations/entries";
import { chatIdsOf, forgetChat, forgetUnsent } from "../../conversations/forget";
import { unpinErased } from "../../conversations/pins";
import { forgetProtections, keepProtections } from "../../conversations/protections";
import { getConversationsCountbyId } from "../../conversations/unread";
import { findRow, readCount, readRows } from "../../engine/execute";
import { MY_LAST_MESSAGE_PREFIX } from "../../settings/settings";
import {
  and,
  type Filter,
  inChat,
  isWithout,
  ofAccount,
  REACTED_TO,
  REACTION,
  typeIn,
  where,
} from "../filter";
import { setLastMessageOnMessageDelete } from "../lastMessage";
import { removal } from "../rows";
import { type Erasure, isNew, limitsOf, record, recordErasureOfAll } from "./erasures";
import { chatRemoval } from "./files";
import { markersForNamed, WRITTEN_AT } from "./markers";
import { isNamed, isntMissed, NO_SETTING, wasThere } from "./reach";
import { removeAheadOfFiles } from "./remove";

/** On a device that hears of it later, a setting that was changed since opens no chat, nor does a friend's new key. */
const SOMEBODY_WROTE = `(${NO_SETTING} AND NOT ${typeIn([EMsgTypes.keyChanged])})`;
const isEmpty = (chat: Filter) => isWithout(chat, SOMEBODY_WROTE);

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
  const hasNewerDraft = await forgetChat(chatId, account, limitsOf(erasure).upTo);
  const { sql, params } = isEmpty(inChat(account, chatId));
  const isOver = !hasNewerDraft && (await readCount(`SELECT ${sql}`, params)) > 0;
  return isOver ? "removed" : "unlisted";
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
  noteErasure(
    erasing.then(() => true),
    account,
    { upTo },
  );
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
