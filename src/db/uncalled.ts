/** Nothing in the app calls these. They are part of what this room offers. */

import type { Corvel } from "@/core/corvel/record";
import { tolerate } from "@/core/debugLog";
import type { SqlResult } from "@/device";
import { createChatID } from "@/wire/chatId";
import { ESSBlockMode } from "@/wire/enums";
import { padNumber } from "@/wire/numbers";
import type { ChatDetails, ConversationRecord } from "@/wire/records/conversation";
import type { FriendRecord } from "@/wire/records/friend";
import type { MessageKey } from "@/wire/records/message";
import { inTurn } from "./accounts/inTurn";
import {
  addWrongAttempt,
  type GuessedSecret,
  getLockouts,
  type Lockout,
} from "./accounts/lockouts";
import { getRememberdAccounts } from "./accounts/remembered";
import { saveSecrets } from "./accounts/secrets";
import { userFrom, valuesForInsert } from "./accounts/userRow";
import { deleteQuonFromUsers } from "./accounts/users";
import { changeConversation } from "./conversations/change";
import {
  getChatCountInPreferences,
  getLastMessageForChatInPreferences,
  type LastMessage,
} from "./conversations/entries";
import { chatsMissingFrom } from "./conversations/lists";
import { getConversationsbyId, selectConversations } from "./conversations/read";
import { countUnreadMessages } from "./conversations/unread";
import { updateConversationUpdated } from "./conversations/write";
import { currentAccount, requireAccount } from "./engine/account";
import {
  deleteRows,
  findRow,
  insertRow,
  readCount,
  readRow,
  readRows,
  updateRows,
  write,
  writeAll,
} from "./engine/execute";
import {
  insertSelecting,
  insertStatement,
  updateStatement,
  type Values,
} from "./engine/statements";
import { getMyFriendsInMyContacts } from "./friends/contacts";
import {
  type FriendNumber,
  getAllFriendsNumbers,
  readFriend,
  readFriends,
} from "./friends/lookups";
import type { GroupCategoryRecord } from "./groupCategories";
import type { GroupKeyRow } from "./groups/keys";
import { membersWith, RECEIVED } from "./groups/reports";
import type { Row } from "./schema/catalogue";
import { covers, type SsBlockGlobalSetting } from "./screenshots/policy";
import { protectFriends } from "./screenshots/protection";
import { readBlockUponNumbers, readPolicy } from "./screenshots/settings";
import { readSetting } from "./settings/settings";

export type CategoryInterestRecord = Row<"groupCategoryInterest">;

/**
 * `rowId` is the `user_id`, which `saveUserkeys` sets to the user number. Without such a row the
 * result is an empty record, not null.
 */
export async function getUserKeys(rowId: number): Promise<Corvel> {
  const row = await findRow("user", { user_id: rowId });
  return row ? userFrom(row) : {};
}

export function getCategoryById(categoryId: string): Promise<GroupCategoryRecord | null> {
  return findRow("groupCategories", { categoryId });
}

/**
 * Adds to the interest in a category, or starts counting it. With 3 stored and an `incrementBy` of
 * 2, the insert conflicts and the row goes to 5. `createdAt` isn't in the update, so it keeps the
 * time of the first call.
 */
export function updateOrInsertCategoryInterest(interest: {
  categoryId: string;
  incrementBy?: number | null;
}): Promise<SqlResult> {
  const now = new Date().toISOString();
  const { sql, params } = insertStatement("groupCategoryInterest", {
    categoryId: interest.categoryId,
    count: interest.incrementBy ?? 1,
    createdAt: now,
    updatedAt: now,
  });
  const again = "SET count = count + excluded.count, updatedAt = excluded.updatedAt";
  return write(`${sql} ON CONFLICT DO UPDATE ${again}`, params);
}

export function getAllCategoryInterests(): Promise<CategoryInterestRecord[]> {
  // Among equal counts the one touched last leads.
  const sql = "SELECT * FROM groupCategoryInterest ORDER BY count DESC, updatedAt DESC";
  return tolerate("Reading the interests", readRows<CategoryInterestRecord>(sql), []);
}

export interface DailyLimit {
  limitType: string;
  maxLimit: number;
  currentLimit: number;
}

/**
 * An expression for the SQL text, not a value to bind: as a parameter it would be stored as these
 * very words. SQLite works it out in the device's time zone, so the day changes at local midnight.
 */
const TODAY = "date('now', 'localtime')";

/** Stores today's figures of one kind in place of any earlier ones. */
export async function addLimit({ limitType, maxLimit, currentLimit }: DailyLimit): Promise<void> {
  // Both statements begin with these two values, in this order. The insert then takes the two
  // figures; the date has no placeholder and so no parameter.
  const key = [requireAccount(), limitType];
  await writeAll([
    { sql: "DELETE FROM dailyLimits WHERE userNumber = ? AND limitType = ?", params: key },
    {
      sql: insertSelecting("dailyLimits", {
        userNumber: "?",
        limitType: "?",
        maxLimit: "?",
        currentLimit: "?",
        date: TODAY,
      }),
      params: [...key, maxLimit, currentLimit],
    },
  ]);
}

/**
 * Figures from an earlier day stay stored until `addLimit` replaces them, but the date keeps them
 * out here, so the result is null from midnight on.
 */
export function getTodayLimit(limitType: string): Promise<Row<"dailyLimits"> | null> {
  return readRow<Row<"dailyLimits">>(
    `SELECT * FROM dailyLimits WHERE userNumber = ? AND limitType = ? AND date = ${TODAY}`,
    [currentAccount(), limitType],
  );
}

/**
 * Removes the limits of all kinds and days for the account.
 */
export async function deleteMyDailyLimit(account = currentAccount()): Promise<void> {
  await deleteRows("dailyLimits", { userNumber: account });
}

/** An invitation link that was opened on this device; `created` identifies it. */
export type LaunchLink = Omit<Values<"launchLinks">, "launchLinkId" | "isGroup" | "groupInfo">;

/** Passes over the user's own invitations and links that are already stored. */
export async function addLaunchLink(link: LaunchLink): Promise<void> {
  // A link without `created` couldn't be found again by `markLaunchLinkProcessed`. One without an
  // inviter is passed over too, and in none of these cases is the caller told.
  if (!link.created || !link.invitationBy || link.invitationBy === currentAccount()) return;
  // These come after the spread, so they override whatever an object with more fields than
  // `LaunchLink` brings along.
  const values = { ...link, launchLinkId: undefined, isGroup: undefined, groupInfo: undefined };
  await insertRow("launchLinks", values, { onConflict: "ignore" });
}

export async function markLaunchLinkProcessed(created: string): Promise<void> {
  await updateRows("launchLinks", { isProcessed: true, isProcessedOnce: true }, { created });
}

/** A new row takes the user number as its row id. */
export function saveUserkeys(keys: {
  userNumber: string;
  publicKey: string;
  privateKey: string;
}): Promise<void> {
  const { publicKey, privateKey } = keys;
  // Padded before anything else, so the same number written in two ways waits in the same turn and
  // reaches the same row.
  const userNumber = padNumber(keys.userNumber);
  return inTurn(userNumber, async () => {
    // The private key goes to `saveSecrets` and the table gets only the public one. If saving the
    // secret fails, the row isn't touched.
    await saveSecrets(userNumber, { privateKey });
    const values = { ...valuesForInsert(userNumber, { publicKey }), user_id: Number(userNumber) };
    // For a known user the update sets the key and the insert is ignored. For a new one the update
    // finds nothing and the insert creates the row.
    await writeAll([
      updateStatement("user", { publicKey }, { userNumber }),
      insertStatement("user", values, { onConflict: "ignore" }),
    ]);
  });
}

export function deleteUser(): Promise<void> {
  return deleteQuonFromUsers(currentAccount());
}

export async function getChatLockOnSSData(
  chatId: string,
): Promise<Pick<ChatDetails, "enableChatLock" | "chatLockedFor"> | undefined> {
  const chat = await getConversationsbyId(chatId);
  if (!chat) return undefined;
  // Copies, so that changing the result leaves the chat record alone. A setting the chat doesn't
  // have comes out as an empty object.
  return { enableChatLock: { ...chat.enableChatLock }, chatLockedFor: { ...chat.chatLockedFor } };
}

export async function writeSsUnblockRequestFor(
  chatId: string,
  counts: ChatDetails["ssUnblockRequestFor"] | string,
): Promise<void> {
  await changeConversation(chatId, { ssUnblockRequestFor: counts }, currentAccount());
}

export async function getLastMessageForChatInPreferencesAsync(
  chatId: string,
): Promise<LastMessage | null> {
  return getLastMessageForChatInPreferences(chatId);
}

export async function getChatCountInPreferencesAsync(chatId: string): Promise<number> {
  return getChatCountInPreferences(chatId);
}

/**
 * Null both for an unknown chat and for one without a background.
 */
export async function getChatBackground(chatId: string): Promise<string | null> {
  return (await getConversationsbyId(chatId))?.background ?? null;
}

/** The chats of the list, without the message requests. */
export function getConversationsOnly(): Promise<ConversationRecord[]> {
  return selectConversations("isChatFor = ? AND isSpam = 0", [currentAccount()]);
}

/** The listed chats that `chatIds` doesn't name. */
export function getDeleteChatIds(chatIds: readonly string[]): Promise<ConversationRecord[] | null> {
  return chatsMissingFrom(chatIds, false);
}

/** The time of each chat's newest message. */
export function getLastUpdatedList(): Promise<LastUpdate[]> {
  // Messages with an empty time don't count, so a chat that has no others is absent from the list.
  return readRows(
    `SELECT conversationId, max(time) AS time FROM messages
     WHERE isMessageFor = ? AND time != '' GROUP BY conversationId`,
    [currentAccount()],
  );
}

/**
 * A failed count is logged and reads as 0.
 */
export function getUnreadConversationCountById(chatId: string): Promise<number> {
  return tolerate("Counting the unread", countUnreadMessages(chatId, currentAccount()), 0);
}

/** All that waits on this device: unread messages, unseen calls, the other accounts' counts. */
export function getConversationsCount(): Promise<number> {
  const account = currentAccount();
  // Messages that share a time count once: three unread rows with the times 5, 5 and 8 add 2. The
  // calls aren't limited to an account. `total` gives 0 when no other account is remembered, where
  // `sum` would give null and make the whole result null.
  return readCount(
    `SELECT (SELECT count(DISTINCT time) FROM messages WHERE isMessageFor = ? AND renderTime = 0)
          + (SELECT count(DISTINCT dateAdded) FROM callLogs WHERE isLogSeen = 0)
          + (SELECT total(unreadCount) FROM rememberAccounts WHERE userNumber != ?)`,
    [account, account],
  );
}

/**
 * What `getLastUpdatedList` returns can be passed to `updateConversationsUpdate` as it is.
 */
export interface LastUpdate {
  conversationId: string;
  time: string;
}

export async function updateConversationsUpdate(list: readonly LastUpdate[]): Promise<void> {
  const account = currentAccount();
  // Each chat has its own `tolerate`, so one that can't be dated is logged and the others still
  // are.
  await Promise.all(
    list.map(({ conversationId, time }) =>
      tolerate("Dating a chat", updateConversationUpdated(conversationId, time, account)),
    ),
  );
}

export async function getFavoriteContacts(): Promise<FriendRecord[]> {
  return (await getMyFriendsInMyContacts()).filter((friend) => friend.isFavorite);
}

/** By number too, but always from the table, and so with the thumbnail. */
export function getFriendByName(number: string | number): Promise<FriendRecord | null> {
  return readFriend({ friendOf: currentAccount(), userNumber: padNumber(number) });
}

export function getFriendBySharedKey(secretKey: string): Promise<FriendRecord | null> {
  return readFriend({ friendOf: currentAccount(), secretKey });
}

export function getMyAllFriends(account = currentAccount()): Promise<FriendRecord[]> {
  return readFriends({ friendOf: account });
}

/**
 * Turns an empty list into null, unlike `getAllFriendsNumbers`.
 */
export async function getMyFriendsNumbers(): Promise<FriendNumber[] | null> {
  const numbers = await getAllFriendsNumbers();
  return numbers.length > 0 ? numbers : null;
}

export function getFriendsWithLongUserNumber(): Promise<FriendNumber[]> {
  return readRows<FriendNumber>(
    "SELECT userNumber FROM friends WHERE friendOf = ? AND length(userNumber) > 9",
    [currentAccount()],
  );
}

export function getGroupUserKeys(): Promise<GroupKeyRow[]> {
  const newestFirst = "SELECT * FROM groupKeys WHERE isKeyFor = ? ORDER BY keyId DESC";
  return readRows(newestFirst, [currentAccount()]);
}

/** The members who have received the message, whatever they reported afterwards. */
export function getUsersFromDeliveryReports(key: MessageKey): Promise<{ userNumber: string }[]> {
  return membersWith(RECEIVED, key);
}

/** A member's place in the group, which picks the colour of his name. */
export function getParticipantIndexByQuon(
  members: readonly string[],
  userNumber: string,
): number | undefined {
  // The first member has place 0, so a caller has to compare with undefined and not test for a
  // falsy value.
  const index = members.indexOf(userNumber);
  return index < 0 ? undefined : index;
}

/**
 * Hands `isOn` on unchanged, so it can switch protection off as well, which
 * `applyGlobalSsBlockToSingleConversation` can't. The chat id is built from the padded number, the
 * same one that names the friend.
 */
export function updateSingleFriendSsBlock(userNumber: string, isOn: boolean): Promise<void> {
  const account = currentAccount();
  const number = padNumber(userNumber);
  return protectFriends([{ number, chatId: createChatID(account, number), isOn }], account);
}

/** Only ever switches protection on. Never rejects. */
export async function applyGlobalSsBlockToSingleConversation(
  chatId: string,
  userNumber: string,
): Promise<void> {
  const account = currentAccount();
  const number = padNumber(userNumber);
  const policy = await tolerate("Reading the protection", readPolicy(account));
  // A policy that couldn't be read is undefined and changes nothing. Neither does one that doesn't
  // cover the number: protection that is already on stays on.
  if (!policy || !covers(policy, number)) return;
  const isProtected = protectFriends([{ number, chatId, isOn: true }], account);
  await tolerate("Protecting a chat", isProtected);
}

/**
 * Stands in when the policy can't be read. Every such call returns this same object, so callers
 * mustn't change it or its lists.
 */
const NO_PROTECTION: SsBlockGlobalSetting = {
  mode: ESSBlockMode.OFF,
  excludedNumbers: [],
  specificNumbers: [],
};

/**
 * A failed read can't be told from protection that is switched off.
 */
export function getSsBlockGlobalSetting(): Promise<SsBlockGlobalSetting> {
  return tolerate("Reading the protection", readPolicy(currentAccount()), NO_PROTECTION);
}

export function getBlockUponSsNumbers(): Promise<string[]> {
  return tolerate("Reading whom to block", readBlockUponNumbers(currentAccount()), []);
}

export function getSettingByNameForSpecificUser(name: string, account: string): Promise<unknown> {
  // The arguments change places: `readSetting` wants the account first. Both are strings here, so
  // a mix-up would pass the type check.
  return readSetting(account, name);
}

export async function getLockedAccount(
  number: string,
  secret: GuessedSecret = "pin",
): Promise<(Lockout & { userNumber: string }) | null> {
  const lockout = (await getLockouts(number))[secret];
  // Where this secret has no lockout, that empty value is returned as it is. Otherwise the padded
  // number is set last and overrides any the lockout carries.
  return lockout && { ...lockout, userNumber: padNumber(number) };
}

/** Counts a wrong guess. The first one gives nothing; later ones the new state. */
export async function addLockedAccount(
  { userNumber }: { userNumber: string },
  firstCount?: number,
  secret: GuessedSecret = "pin",
): Promise<Lockout | undefined> {
  // A `firstCount` of 0 also becomes 1, since the guess being reported has to count.
  return (await addWrongAttempt(userNumber, firstCount || 1, secret)).after;
}

export async function updateRememberAccountCountSeenFalse(): Promise<void> {
  // Has no condition, so it marks the counts of all remembered accounts as unseen.
  await write("UPDATE rememberAccounts SET isCountSeen = 0");
}

/** Null when there are none. Never rejects. */
export async function getRememberAccountNumbers(
  includeCurrent = false,
): Promise<{ userNumber: string }[] | null> {
  // Read before the wait, so a switch of accounts in the meantime doesn't change who is left out.
  const current = currentAccount();
  const numbers = (await getRememberdAccounts())
    .filter(({ userNumber }) => includeCurrent || userNumber !== current)
    .map(({ userNumber }) => ({ userNumber }));
  // Also null when only the signed-in account is remembered and `includeCurrent` is false.
  return numbers.length > 0 ? numbers : null;
}
