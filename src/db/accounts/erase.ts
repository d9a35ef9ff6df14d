import { getAccurateTime } from "@/core/clock";
import { clearVoiceDraftInPreference, getDraftKey } from "@/core/drafts";
import { deleteMessageFilesWithoutAddingGarbage } from "@/core/mediaFiles";
import { prefService } from "@/core/prefs";
import { createChatID } from "@/wire/chatId";
import { type MessageRecord, messageFrom } from "@/wire/records/message";
import { removeChatEntries } from "../conversations/entries";
import { refreshUnreadBadge } from "../conversations/unread";
import { currentAccount, forgetAccountMemory, requireAccount } from "../engine/account";
import { discardCopies } from "../engine/copies";
import { readRows, write, writeAll } from "../engine/execute";
import { deleteStatement } from "../engine/statements";
import { getAndDispatchContacts } from "../friends/contacts";
import { deleteAllMyFriends } from "../friends/write";
import { deleteAllMessageofRemovedAccount } from "../messages/delete/chats";
import type { Row } from "../schema/catalogue";
import { MY_LAST_MESSAGE_PREFIX } from "../settings/settings";
import { deleteCurrentUser } from "./currentUser";
import { deleteMyDailyLimit } from "./dailyLimits";

const TIME_DIGITS = 13;

/** Before the rows, which are the only record of the chats that have such entries. */
async function erasePreferencesOfChats(account: string): Promise<void> {
  const chats = await readRows<{ chatId: string }>(
    `SELECT chatId FROM conversations WHERE isChatFor = ?
     UNION SELECT conversationId FROM messages WHERE isMessageFor = ?`,
    [account, account],
  );
  for (const { chatId } of chats) {
    removeChatEntries(chatId, account);
    prefService.removeSetting(getDraftKey(chatId, account));
    await clearVoiceDraftInPreference(chatId, account);
  }
}

/** Every step can be repeated, so a run that was cut short is finished by the next. */
async function eraseChats(account: string): Promise<void> {
  await erasePreferencesOfChats(account);
  await deleteAllMessageofRemovedAccount(account);
  await writeAll([
    deleteStatement("conversations", { isChatFor: account }),
    deleteStatement("reactions", { reactionFor: account }),
    deleteStatement("callLogs", { isLogFor: account }),
    deleteStatement("groupKeys", { isKeyFor: account }),
    deleteStatement("groupNotes", { isNoteFor: account }),
    {
      sql: "DELETE FROM settings WHERE settingFor = ? AND settingName GLOB ?",
      params: [account, `${MY_LAST_MESSAGE_PREFIX}*`],
    },
  ]);
  forgetAccountMemory(account);
}

async function eraseChatsAndFriends(account: string): Promise<void> {
  await eraseChats(account);
  await deleteAllMyFriends(account);
  await discardCopies();
  await refreshUnreadBadge(account);
  await getAndDispatchContacts(true, account);
}

/** When another device takes the account over. Without a number it also forgets who is signed in. */
export async function deleteMyData(userNumber?: string): Promise<void> {
  const account = userNumber || requireAccount();
  await eraseChatsAndFriends(account);
  if (!userNumber && account === currentAccount()) await deleteCurrentUser();
}

/** Resolves only when everything is gone. */
export async function deleteDataForSelfDestruct(userNumber?: string): Promise<void> {
  const account = userNumber || requireAccount();
  await deleteMyDailyLimit(account);
  await eraseChatsAndFriends(account);
}

export async function deleteAllConversationsofRemovedAccounts(account: string): Promise<void> {
  await eraseChats(account);
  await discardCopies();
}

export async function deleteAllFriendsofRemovedAccount(account: string): Promise<void> {
  // An empty number would mean the signed-in account, which is never the one being removed.
  if (!account) return;
  await deleteAllMyFriends(account);
  await discardCopies();
}

/** Deletes the messages older than `age` seconds, notes to self excepted, and resolves with them. */
export async function purgeMessages(
  account: string,
  age: number | string,
): Promise<MessageRecord[]> {
  const seconds = Number(age);
  // No age, or an unreadable one, means that purging is off, not that everything is old.
  if (!(seconds > 0)) return [];
  const cutoff = Math.max(0, Math.floor(getAccurateTime() - seconds * 1000));
  const { rows } = await write<Row<"messages">>(
    "DELETE FROM messages WHERE isMessageFor = ? AND created < ? AND conversationId != ? RETURNING *",
    // Compared as text, so it needs as many digits as the ids have.
    [account, String(cutoff).padStart(TIME_DIGITS, "0"), createChatID(account, account)],
  );
  const purged = rows.map(messageFrom);
  await deleteMessageFilesWithoutAddingGarbage(purged);
  return purged;
}
