/*
 * Deletes the messages of one chat or of one account together with the rows in other tables that
 * hang on them. Both deletions hand a filter and extra statements to a helper in `./remove`, and
 * share `sideRemovals`, which narrows to a chat id or covers the account.
 */
import type { SqlStatement } from "@/device";
import { forgetChat } from "../../conversations/forget";
import { currentAccount } from "../../engine/account";
import { deleteStatement } from "../../engine/statements";
import { MY_LAST_MESSAGE_PREFIX } from "../../settings/settings";
import { inChat, ofAccount, where } from "../filter";
import { chatRemoval } from "./files";
import { removeFilesFirst, removeWithFiles } from "./remove";

/** Removes what is kept about the messages of one chat, or of all, outside their own rows. */
export function sideRemovals(account: string, chatId?: string): SqlStatement[] {
  // Tested against undefined, so an empty id still names one chat; a truthiness check would clear
  // the whole account's reactions.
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

export function deleteAllMessageofRemovedAccount(account: string): Promise<void> {
  return removeFilesFirst(ofAccount(account), ...sideRemovals(account));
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
  // Reached only once the removal has succeeded, so a failure leaves the chat listed.
  await forgetChat(chatId, account);
}
