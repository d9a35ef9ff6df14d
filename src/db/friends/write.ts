import { paced } from "@/core/async/paced";
import { globalState } from "@/core/globalState";
import { getFriendColor } from "@/core/helpers/nextFriendColor";
import { filterSpecialNumbersFromFriends } from "@/core/helpers/people";
import { forgetPicture } from "@/core/media/mediaFiles";
import type { SqlResult, SqlStatement } from "@/device";
import { EScoketEvents } from "@/wire/enums";
import { padNumber } from "@/wire/numbers";
import {
  type FriendColor,
  type FriendInput,
  type FriendRecord,
  friendFrom,
} from "@/wire/records/friend";
import { updateFriendNameInCallLogs } from "../callLogs/write";
import { currentAccount, requireAccount } from "../engine/account";
import { deleteRows, write } from "../engine/execute";
import { insertStatement, updateStatement, type Values } from "../engine/statements";
import { dbPorts } from "../ports";
import type { Row } from "../schema/catalogue";
import { getAndDispatchContacts } from "./contacts";
import { forgetFriends, friendsInMemory, holdFriend } from "./friendsMap";
import { findFriend, getAllFriendsNumbers, getMyFriends } from "./lookups";
import {
  getFriendInPreferences,
  removeFriendFromPreferences,
  setFriendInPreferences,
} from "./preferenceCopy";

/** Not the owner or the screenshot flags: a record from outside has no say in those. */
const WRITTEN = [
  "allowCalls",
  "allowMessages",
  "allowVideoCalls",
  "deviceToken",
  "imHisFriend",
  "imageUrl",
  "isBlockedByFriend",
  "isBlockedByMe",
  "isConnected",
  "isReversePinEnabled",
  "publicKey",
  "thumbBase64",
  "userAlias",
  "userName",
  "userNumber",
  "whatsMyName",
  "secretKey",
  "isInMyContacts",
  "dateModified",
  "color",
  "appVersion",
  "curve",
  "hideDS",
  "hideQuon",
  "callingMedium",
  "allowGroupsInvitation",
  "allowVoiceNotes",
  "isFavorite",
] as const;

/** Each refresh takes as long as there are contacts, so those who come together share one. */
const contactsRefresh = paced("Refreshing the contacts", () => getAndDispatchContacts(), {
  pauseMs: 500,
});

export interface UpdateFriendOptions {
  /** Leaves the contact screens as they are, for a caller that refreshes them after a batch. */
  skipRefresh?: boolean;
  /** For what others tell, who may be hundreds at once: the contact screens follow soon after. */
  refreshSoon?: boolean;
  /** Reads all friends again before the refresh. */
  reload?: boolean;
  account?: string;
}

/** The columns that `fields` speaks of. Null clears a field, except the secret and the colour. */
function columnsFrom(fields: FriendInput): Values<"friends"> {
  const friend = friendFrom(fields);
  const values: Values<"friends"> = {};
  for (const column of WRITTEN) {
    if (fields[column] !== undefined) values[column] = friend[column] ?? null;
  }
  if (fields.secretKey === null) values.secretKey = undefined;
  values.color = friend.color ?? undefined;
  return values;
}

function nextColor(): FriendColor | null {
  return globalState.friendColor[getFriendColor()] ?? null;
}

async function writeFriend({ sql, params }: SqlStatement): Promise<FriendRecord | undefined> {
  const [row] = (await write<Row<"friends">>(`${sql} RETURNING *`, params)).rows;
  return row && friendFrom(row);
}

/** The server refuses a longer list, and large groups bring thousands of strangers. */
const MOST_ANNOUNCED = 10_000;

/** Tells the server whom the signed-in account knows. */
export async function updateFriendsOnSocket(): Promise<void> {
  const account = currentAccount();
  const known = await getAllFriendsNumbers(account);
  // It looks for contacts alone, of whom nobody has so many.
  const named = known.length > MOST_ANNOUNCED ? await getMyFriends() : known;
  const numbers = named.map((row) => row.userNumber);
  if (account !== currentAccount()) return;
  const friends = filterSpecialNumbersFromFriends(numbers).join(",");
  dbPorts.emitSocketEvent(EScoketEvents.UPDATE_FRIENDS, { friends }, () => {});
}

/** The server answers with what is missing, so the strangers of a large group share a call or two. */
const announcement = paced("Announcing friends", updateFriendsOnSocket, { pauseMs: 5000 });

/** The same, for a caller whom the server may bring friends over and over. */
export function announceFriends(): void {
  announcement.request();
}

/**
 * Stores the given fields and leaves the others alone, so a stale `existing` can't bring back an old
 * key. `existing` is brought up to date in place. Rejects when the friend isn't stored.
 */
export async function updateFriend(
  fields: FriendInput,
  existing?: object | null,
  { skipRefresh, refreshSoon, reload, account = requireAccount() }: UpdateFriendOptions = {},
): Promise<FriendRecord> {
  const userNumber = padNumber(fields.userNumber);
  const where = { friendOf: account, userNumber };
  const friends = friendsInMemory(account);
  const friend = await writeFriend(updateStatement("friends", columnsFrom(fields), where));
  if (!friend) throw new Error("That friend isn't stored");
  if (!friend.color) {
    friend.color = nextColor();
    await writeFriend(updateStatement("friends", { color: friend.color }, where));
  }

  const before = getFriendInPreferences(userNumber, account);
  const isRenamed = before?.userName !== friend.userName;
  if (before && before.imageUrl !== friend.imageUrl) void forgetPicture(before);
  setFriendInPreferences(friend, account);
  if (existing && !Object.isFrozen(existing)) refreshRecord(existing, friend);
  holdFriend(friends, friend);
  if (!friend.isInMyContacts) friends.delete(userNumber);

  if (isRenamed) await updateFriendNameInCallLogs(friend.userName, userNumber, account);
  if (refreshSoon) contactsRefresh.request();
  else if (!skipRefresh) await getAndDispatchContacts(reload, account);
  return friend;
}

/** Adds no field, so a record that was kept free of the secret stays so. */
function refreshRecord(record: object, friend: FriendRecord): void {
  const held = Object.entries(friend).filter(([field]) => field in record);
  Object.assign(record, Object.fromEntries(held));
}

/**
 * Stores a new friend under the next colour, or updates the stored one. A new one needs a secret. The
 * contact screens follow soon after.
 */
export async function addFriend(
  fields: FriendInput,
  skipAnnouncement = false,
  account?: string,
): Promise<FriendRecord> {
  const owner = account ?? requireAccount();
  const given = { ...fields };
  if (!padNumber(given.userNumber)) throw new Error("A friend needs a user number");
  const friends = friendsInMemory(owner);
  const existing = await findFriend(owner, given.userNumber);
  const update = (stored: FriendRecord | null) =>
    updateFriend(given, stored, { account: owner, refreshSoon: true });
  if (existing) return update(existing);

  const values = { ...columnsFrom(given), friendOf: owner, color: nextColor() };
  const friend = await writeFriend(insertStatement("friends", values, { onConflict: "ignore" }));
  // Another call stored the same friend between the lookup and the insert.
  if (!friend) return update(null);

  setFriendInPreferences(friend, owner);
  holdFriend(friends, friend);
  contactsRefresh.request();
  if (!skipAnnouncement) announcement.request();
  return friend;
}

export async function deleteFriendByNumber(
  number: string | number,
  account = currentAccount(),
): Promise<void> {
  const userNumber = padNumber(number);
  void forgetPicture(getFriendInPreferences(userNumber, account) ?? {});
  await deleteRows("friends", { friendOf: account, userNumber });
  friendsInMemory(account).delete(userNumber);
  removeFriendFromPreferences(userNumber, account);
}

/** With their copies in memory and in the preferences. */
export async function deleteAllMyFriends(account?: string): Promise<SqlResult<unknown>> {
  const owner = account || currentAccount();
  forgetFriends(owner);
  const result = await write<{ userNumber: string }>(
    "DELETE FROM friends WHERE friendOf = ? RETURNING userNumber",
    [owner],
  );
  for (const { userNumber } of result.rows) removeFriendFromPreferences(userNumber, owner);
  return result;
}
