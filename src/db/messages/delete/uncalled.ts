/** Nothing in the app calls these. They are part of what this room offers. */

import { createChatID } from "@/wire/chatId";
import { EGroupTypes, EMsgTypes } from "@/wire/enums";
import type { MessageRecord } from "@/wire/records/message";
import { clearConversationState } from "../../conversations/cache";
import { chatIdsOf, forgetChat } from "../../conversations/forget";
import { currentAccount } from "../../engine/account";
import { findRows, readRow } from "../../engine/execute";
import { deleteStatement } from "../../engine/statements";
import { and, CALL, inChat, ofAccount, oneOf, where } from "../filter";
import { setLastMessageOnMessageDelete } from "../lastMessage";
import { markRepliesToDeleted } from "../replies";
import { listMessages } from "../rows";
import { hideCallLogsInChat } from "./calls";
import { deleteConversationsbyId, sideRemovals } from "./chats";
import { chatRemoval } from "./files";
import { createdsOf, removeWithFiles, shred } from "./remove";

/**
 * Either column may hold the missed-call value, so both are searched. Calls that the account made
 * itself never match.
 */
const MISSED = `isMine = 0 AND '${EMsgTypes.missedCall}' IN (type, messageType)`;

/**
 * Compared with >=, so four calls are enough and three are not.
 */
const MANY_CALLS = 4;

/** Gives the ids of the deleted calls, for the account's other devices. */
export async function deleteAllLogMsgsForAllChats(selection?: string): Promise<string[]> {
  // Read once, before the first wait, so that the removal and the later refresh of last messages
  // concern the same account.
  const account = currentAccount();
  const deleted = await shred(
    and(ofAccount(account), CALL, selection === "missed_calls" && MISSED),
  );

  // A chat that lost several calls is refreshed once: three calls from two chats make two rounds.
  const chatIds = new Set(deleted.map(({ conversationId }) => conversationId));
  for (const chatId of chatIds) {
    await setLastMessageOnMessageDelete(chatId, account);
  }
  return createdsOf(deleted);
}

export function clearCallHistoryWithConversationId(chatId: string): Promise<string[]> {
  return hideCallLogsInChat(chatId);
}

interface CallCount {
  created: string;
  callLogsCoun: number;
}

/** The newest call of a chat and the number of its calls, once there are many. */
export async function getLogMessagesCount(chatId: string): Promise<CallCount | null> {
  // An aggregate without GROUP BY gives a row even when there is no call, with a null `created`
  // and a count of 0. The threshold below turns that into null.
  const { sql, params } = and(inChat(currentAccount(), chatId), CALL);
  const calls = await readRow<CallCount>(
    `SELECT max(created) AS created, count(DISTINCT time) AS callLogsCoun FROM messages WHERE ${sql}`,
    params,
  );
  return calls && calls.callLogsCoun >= MANY_CALLS ? calls : null;
}

export function deleteMessagebyChatId(chatId: string, account = currentAccount()): Promise<void> {
  return removeWithFiles(inChat(account, chatId), ...sideRemovals(account, chatId));
}

/** Empties a group but for the notice of its creation. */
export function getAndDeleteConversationData(chatId: string): Promise<void> {
  // IS NOT, unlike <>, also holds for a row whose type is NULL, so such rows are removed too.
  const allButCreation = `type IS NOT '${EGroupTypes.CREATE_GROUP}'`;
  return removeWithFiles(and(inChat(currentAccount(), chatId), allButCreation));
}

export function deleteAllMessage(account?: string): Promise<void> {
  return removeWithFiles(ofAccount(account || currentAccount()));
}

export async function deleteAllConversations(account?: string): Promise<void> {
  const owner = account || currentAccount();
  // The read of the ids is begun ahead of the removal, because the ids are still needed afterwards
  // to forget each chat.
  const [chatIds] = await Promise.all([
    chatIdsOf(owner),
    removeWithFiles(
      ofAccount(owner),
      ...chatRemoval(where("isChatFor = ?", owner)),
      deleteStatement("groupNotes", { isNoteFor: owner }),
      ...sideRemovals(owner),
    ),
  ]);
  // Reached only when the removal has succeeded. If it rejects, the cached state stays as it was.
  clearConversationState(owner);
  await Promise.all(chatIds.map((chatId) => forgetChat(chatId, owner)));
}

/**
 * The list is read once and then worked through one chat at a time, so a chat that is added
 * meanwhile isn't visited. The note to self is spared only in the run without spam.
 */
async function deleteChats(account: string, isSpam: boolean): Promise<void> {
  const notes = createChatID(account, account);
  for (const { chatId } of await findRows("conversations", { isChatFor: account, isSpam })) {
    if (isSpam || chatId !== notes) await deleteConversationsbyId(chatId, account);
  }
}

export function deleteAllConversationsWithSpam(): Promise<void> {
  return deleteChats(currentAccount(), true);
}

/** Spares the note to self. */
export function deleteAllConversationsWithoutSpams(): Promise<void> {
  return deleteChats(currentAccount(), false);
}

/**
 * Matches `time`, not the id in `created`, so several messages of the chat that share a time go
 * together.
 */
export function deleteMessagebyTime(chatId: string, time: string): Promise<MessageRecord[]> {
  return shred(and(inChat(currentAccount(), chatId), where("time = ?", time)));
}

/** The listed messages whose upload hasn't finished. If there are any, replies lose their quotes. */
export async function getMessagebyCreatedIds(
  chatId: string,
  createds: readonly string[],
): Promise<MessageRecord[]> {
  const chat = inChat(currentAccount(), chatId);
  const unfinished = await listMessages(
    and(chat, oneOf("created", createds), "isMediaUploaded = 0"),
  );
  // All the given ids are passed on, not just the unfinished ones: with three ids and one
  // unfinished upload, replies to all three are marked. The messages themselves stay.
  if (unfinished.length > 0) await markRepliesToDeleted(chat, createds);
  return unfinished;
}
