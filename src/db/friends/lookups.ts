import { createSharedRuns } from "@/core/async/serial";
import { tolerate } from "@/core/debugLog";
import { padNumber } from "@/wire/numbers";
import { type FriendRecord, friendFrom } from "@/wire/records/friend";
import type { Absence } from "@/wire/socket/init";
import { currentAccount } from "../engine/account";
import { findRow, findRows, readCount, readRows } from "../engine/execute";
import type { Where } from "../engine/statements";
import { friendsInMemory, loadedFriends } from "./friendsMap";

export type FriendNumber = Pick<FriendRecord, "userNumber">;
export type BlockedFriend = Pick<FriendRecord, "userAlias" | "userName" | "userNumber">;

const friendLookupsInFlight = createSharedRuns<FriendRecord | null>();

export async function readFriend(where: Where<"friends">): Promise<FriendRecord | null> {
  const row = await findRow("friends", where);
  return row && friendFrom(row);
}

export async function readFriends(where: Where<"friends">): Promise<FriendRecord[]> {
  return (await findRows("friends", where)).map(friendFrom);
}

/** From memory where it can; a burst of lookups of one number costs one read. */
export async function findFriend(
  account: string,
  number: string | number,
): Promise<FriendRecord | null> {
  const userNumber = padNumber(number);
  return (
    friendsInMemory(account).get(userNumber) ??
    friendLookupsInFlight(`${userNumber}::${account}`, () =>
      readFriend({ friendOf: account, userNumber }),
    )
  );
}

/** Never rejects. */
export function getFriendByNumber(
  number: string | number,
  account = currentAccount(),
): Promise<FriendRecord | null> {
  return tolerate("Reading a friend", findFriend(account, number), null);
}

/** The latest secrets beside the present one, for what was sealed with them and comes late. The newest is first. */
export async function getFormerSecrets(userNumber: string, account: string): Promise<string[]> {
  const rows = await readRows<{ value: string }>(
    `SELECT value FROM friends, json_each(formerSecrets) WHERE friendOf = ? AND userNumber = ?`,
    [account, userNumber],
  );
  return rows.map(({ value }) => value);
}

/** Those in the user's contacts, without their thumbnails. */
export async function getMyFriends(): Promise<FriendRecord[]> {
  return (await loadedFriends(currentAccount())).filter((friend) => friend.isInMyContacts);
}

export async function getFriendsByNumbers(
  numbers: readonly (string | number)[],
): Promise<FriendRecord[] | null> {
  const rows = await readRows(
    "SELECT * FROM friends WHERE friendOf = ? AND userNumber IN (SELECT value FROM json_each(?))",
    [currentAccount(), JSON.stringify(numbers.map(padNumber))],
  );
  return rows.length > 0 ? rows.map(friendFrom) : null;
}

/** Never rejects. */
export async function getBlockedFriends(): Promise<BlockedFriend[]> {
  const reading = readFriends({ friendOf: currentAccount(), isBlockedByMe: true });
  const blocked = await tolerate("Reading the blocked", reading, []);
  return blocked.map(({ userAlias, userName, userNumber }) => ({
    userAlias,
    userName,
    userNumber,
  }));
}

/** Whom the account has blocked, or removed from its contacts, then and for good, and when. */
export function getPartedIn(
  column: "blockedAt" | "removedAt",
  { since, until }: Absence,
  account: string,
): Promise<(FriendNumber & { at: number })[]> {
  return readRows(
    `SELECT userNumber, ${column} AS at FROM friends WHERE friendOf = ? AND ${column} BETWEEN ? AND ?`,
    [account, since, until],
  );
}

/** When the account blocked somebody, as far as this device knows; null if it hasn't, or has lifted that. */
export async function getBlockedAt(userNumber: string, account: string): Promise<number | null> {
  const friend = await findRow("friends", { friendOf: account, userNumber });
  return friend?.blockedAt ?? null;
}

/** In ascending order. */
export function getAllFriendsNumbers(account = currentAccount()): Promise<FriendNumber[]> {
  return readRows<FriendNumber>(
    "SELECT userNumber FROM friends WHERE friendOf = ? ORDER BY userNumber",
    [account],
  );
}

/** Never rejects. */
export function getFriendsCount(account: string): Promise<number> {
  const counted = readCount("SELECT count(*) FROM friends WHERE friendOf = ?", [account]);
  return tolerate("Counting the friends", counted, 0);
}
