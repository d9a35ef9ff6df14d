import { getDraftKey, getVoiceDraftKey } from "@/core/drafts";
import { deleteMessageFilesWithoutAddingGarbage } from "@/core/mediaFiles";
import { prefService } from "@/core/prefs";
import type { SqlStatement } from "@/device";
import { createChatID } from "@/wire/chatId";
import { EGroupTypes, EMsgTypes } from "@/wire/enums";
import { clearConversationState, forgetConversation } from "../../conversations/cache";
import { removeChatEntries } from "../../conversations/entries";
import { scheduleUnreadBadgeRecount } from "../../conversations/unread";
import { currentAccount } from "../../engine/account";
import { findRows } from "../../engine/execute";
import { deleteStatement } from "../../engine/statements";
import { and, FILE_TYPES, type Filter, inChat, ofAccount, typeIn } from "../filter";
import { changeRows, removal } from "./remove";

const WITH_FILES = typeIn([...FILE_TYPES, EMsgTypes.multiImages]);

/** The rows go in one commit with the other `changes`; their files follow once that has held. */
async function removeWithFiles(rows: Filter, ...changes: SqlStatement[]): Promise<void> {
  const media = await changeRows(and(rows, WITH_FILES), [removal(rows), ...changes]);
  await deleteMessageFilesWithoutAddingGarbage(media);
}

export function deleteMessagebyChatId(chatId: string, account = currentAccount()): Promise<void> {
  return removeWithFiles(inChat(account, chatId));
}

/** Empties a group but for the notice of its creation. */
export function getAndDeleteConversationData(chatId: string): Promise<void> {
  const allButCreation = `type IS NOT '${EGroupTypes.CREATE_GROUP}'`;
  return removeWithFiles(and(inChat(currentAccount(), chatId), allButCreation));
}

export function deleteAllMessageofRemovedAccount(account: string): Promise<void> {
  return removeWithFiles(ofAccount(account));
}

export function deleteAllMessage(account?: string): Promise<void> {
  return removeWithFiles(ofAccount(account || currentAccount()));
}

function forgetChat(chatId: string, account: string): void {
  forgetConversation(chatId, account);
  removeChatEntries(chatId, account);
  prefService.removeSettings([
    getDraftKey(chatId, account),
    getVoiceDraftKey(chatId, account),
    `ALLOW_DOWNLOAD_${chatId}`,
    `VOICE_SPEAKER_PLAYBACK_${chatId}`,
  ]);
}

export async function deleteConversationsbyId(
  chatId: string,
  account = currentAccount(),
): Promise<void> {
  const chatRow = deleteStatement("conversations", { isChatFor: account, chatId });
  await removeWithFiles(inChat(account, chatId), chatRow);
  forgetChat(chatId, account);
  scheduleUnreadBadgeRecount();
}

export async function deleteAllConversations(account?: string): Promise<void> {
  const owner = account || currentAccount();
  await removeWithFiles(ofAccount(owner), deleteStatement("conversations", { isChatFor: owner }));
  clearConversationState(owner);
  scheduleUnreadBadgeRecount();
}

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
