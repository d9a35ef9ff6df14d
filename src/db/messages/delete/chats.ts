import type { SqlStatement } from "@/device";
import { createChatID } from "@/wire/chatId";
import { EGroupTypes } from "@/wire/enums";
import { clearConversationState } from "../../conversations/cache";
import { chatIdsOf, forgetChat } from "../../conversations/forget";
import { currentAccount } from "../../engine/account";
import { findRows } from "../../engine/execute";
import { deleteStatement } from "../../engine/statements";
import { MY_LAST_MESSAGE_PREFIX } from "../../settings/settings";
import { and, inChat, ofAccount, where } from "../filter";
import { chatRemoval } from "./files";
import { removeFilesFirst, removeWithFiles } from "./remove";

/** Removes what is kept about the messages of one chat, or of all, outside their own rows. */
function sideRemovals(account: string, chatId?: string): SqlStatement[] {
  const isOne = chatId !== undefined;
  return [
    deleteStatement("reactions", {
      reactionFor: account,
      ...(isOne && { conversationId: chatId }),
    }),
    {
      sql: `DELETE FROM settings WHERE settingFor = ? AND settingName ${isOne ? "=" : "GLOB"} ?`,
      params: [account, MY_LAST_MESSAGE_PREFIX + (chatId ?? "*")],
    },
  ];
}

export function deleteMessagebyChatId(chatId: string, account = currentAccount()): Promise<void> {
  return removeWithFiles(inChat(account, chatId), ...sideRemovals(account, chatId));
}

/** Empties a group but for the notice of its creation. */
export function getAndDeleteConversationData(chatId: string): Promise<void> {
  const allButCreation = `type IS NOT '${EGroupTypes.CREATE_GROUP}'`;
  return removeWithFiles(and(inChat(currentAccount(), chatId), allButCreation));
}

export function deleteAllMessageofRemovedAccount(account: string): Promise<void> {
  return removeFilesFirst(ofAccount(account), ...sideRemovals(account));
}

export function deleteAllMessage(account?: string): Promise<void> {
  return removeWithFiles(ofAccount(account || currentAccount()));
}

export async function deleteConversationsbyId(
  chatId: string,
  account = currentAccount(),
): Promise<void> {
  await removeWithFiles(
    inChat(account, chatId),
    ...chatRemoval(where("isChatFor = ? AND chatId = ?", account, chatId)),
    deleteStatement("groupNotes", { isNoteFor: account, groupId: chatId }),
    ...sideRemovals(account, chatId),
  );
  await forgetChat(chatId, account);
}

export async function deleteAllConversations(account?: string): Promise<void> {
  const owner = account || currentAccount();
  const [chatIds] = await Promise.all([
    chatIdsOf(owner),
    removeWithFiles(
      ofAccount(owner),
      ...chatRemoval(where("isChatFor = ?", owner)),
      deleteStatement("groupNotes", { isNoteFor: owner }),
      ...sideRemovals(owner),
    ),
  ]);
  clearConversationState(owner);
  await Promise.all(chatIds.map((chatId) => forgetChat(chatId, owner)));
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
