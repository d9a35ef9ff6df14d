import { type Asked, OutrunError } from "@/core/async/newestWord";
import { paced } from "@/core/async/paced";
import { ownSettings } from "@/core/corvel";
import { globalState } from "@/core/globalState";
import { getFriendColor } from "@/core/helpers/nextFriendColor";
import { filterSpecialNumbersFromFriends } from "@/core/helpers/people";
import { forgetPicture } from "@/core/media/mediaFiles";
import { getAccurateTime } from "@/core/time/clock";
import type { SqlResult, SqlStatement } from "@/device";
import { createChatID } from "@/wire/chatId";
import { EScoketEvents } from "@/wire/enums";
import { textFrom } from "@/wire/fields";
import { padNumber } from "@/wire/numbers";
import type { ReferralAnswer } from "@/wire/records/account";
import {
  type FriendColor,
  type FriendFields,
  type FriendInput,
  type FriendRecord,
  friendFrom,
} from "@/wire/records/friend";
import { updateFriendNameInCallLogs } from "../callLogs/write";
import { currentAccount, requireAccount } from "../engine/account";
import { deleteRows, inOneCommit, write } from "../engine/execute";
import { insertStatement, updateStatement, type Values } from "../engine/statements";
import { noticeKeyOf } from "../messages/keyNotice";
import { startUnseenTimers } from "../messages/timers";
import { dbPorts } from "../ports";
import {
  getFriendInPreferences,
  removeFriendFromPreferences,
  setFriendInPreferences,
} from "../profiles/preferenceCopy";
import { type Column, columnsOf, type Row } from "../schema/catalogue";
import { getAndDispatchContacts } from "./contacts";
import { forgetFriends, friendsInMemory, holdFriend } from "./friendsMap";
import { findFriend, getAllFriendsNumbers, getMyFriends } from "./lookups";
import { noteFriendChange, takeFriendAnswer } from "./newest";

/** A record from outside has no say in the owner or the screenshot flags. */
const KEPT_OUT = new Set<string>(["friendOf", "ssBlockEnabled", "blockUponSsEnabled"]);
const ANYBODY = friendFrom({ thumbBase64: "" });

const isWritten = (column: string): column is Column<"friends"> & keyof FriendRecord =>
  column in ANYBODY && !KEPT_OUT.has(column);
const WRITTEN = columnsOf("friends").filter(isWritten);

/** A refresh takes longer the more contacts there are, so friends who come together share one. */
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
  /** The other one has ended the contact, and tells a server that has forgotten it by himself. */
  isOthers?: boolean;
  /** When the secret among the fields was agreed. Rejects with an `OutrunError` if the own key has changed since. */
  agreedAt?: Asked;
  /** For a new secret alone: the friend's key that it was agreed with. Rejects alike if that has changed. */
  agreedWith?: string;
}

interface Answer {
  /** When the server was asked for the fields. Rejects with an `OutrunError` if something newer is known. */
  asked?: Asked;
}

type Given = FriendFields & { readonly userNumber: string | number };

/** The columns that `fields` speaks of. Null clears a field, except the secret and the colour. */
function columnsFrom(fields: FriendFields): Values<"friends"> {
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
  // The server looks for contacts alone, and nobody has so many of those.
  const named = known.length > MOST_ANNOUNCED ? await getMyFriends() : known;
  const numbers = named.map((row) => row.userNumber);
  if (account !== currentAccount()) return;
  const friends = filterSpecialNumbersFromFriends(numbers).join(",");
  dbPorts.emitSocketEvent(EScoketEvents.UPDATE_FRIENDS, { friends }, () => {});
}

/** The server answers with what is missing, so the strangers of a large group share a call or two. */
const announcement = paced("Announcing friends", updateFriendsOnSocket, { pauseMs: 5000 });

/** Like `updateFriendsOnSocket`, for a caller whom the server may bring friends over and over. */
export function announceFriends(): void {
  announcement.request();
}

/** Call it right before each statement, since statements run in the order in which they are noted here. */
function noteWrite(
  userNumber: string,
  account: string,
  { asked, agreedAt, agreedWith }: UpdateFriendOptions & Answer,
): void {
  if (agreedAt !== undefined && ownSettings.isOutrun("privateKey", agreedAt)) {
    throw new OutrunError();
  }
  // A secret by itself is no news of the friend, and outruns no answer.
  if (agreedWith) return;
  if (asked === undefined) noteFriendChange(userNumber, account);
  else takeFriendAnswer(userNumber, account, asked);
}

/** A friend who changes phones more often, while one of the user's is away, is rare. */
const MOST_FORMER = 5;

/** `secret` is an SQL expression. */
const formerWith = (secret: string) => `(SELECT json_group_array(secret) FROM (
  SELECT ${secret} AS secret
  UNION ALL SELECT value FROM json_each(ifnull(formerSecrets, '[]')) WHERE value <> ${secret}
  LIMIT ${MOST_FORMER}))`;

/** Keeps a secret that was never the present one here: the friend has had the key for it in between. */
export async function addFormerSecret(
  userNumber: string,
  secret: string,
  account: string,
): Promise<void> {
  await write(
    `UPDATE friends SET formerSecrets = ${formerWith("?")}
     WHERE friendOf = ? AND userNumber = ? AND secretKey <> ?`,
    [secret, secret, account, userNumber, secret],
  );
}

/** To run in the commit that stores `next`, before it does. Nothing is kept if `next` is the present one already. */
const keepReplacedSecret = (userNumber: string, next: string, account: string) =>
  write(
    `UPDATE friends SET formerSecrets = ${formerWith("secretKey")}
     WHERE friendOf = ? AND userNumber = ? AND secretKey NOT IN ('', ?)`,
    [account, userNumber, next],
  );

/**
 * Stores the given fields and leaves the others alone, so a stale `existing` can't bring back an old
 * key. `existing` is brought up to date in place. Rejects when the friend isn't stored.
 */
export function updateFriend(
  fields: FriendInput,
  existing?: object | null,
  options: UpdateFriendOptions = {},
): Promise<FriendRecord> {
  return update(fields, existing, options);
}

async function update(
  fields: Given,
  existing: object | null | undefined,
  options: UpdateFriendOptions & Answer,
): Promise<FriendRecord> {
  const { skipRefresh, refreshSoon, reload, account = requireAccount(), agreedWith } = options;
  const userNumber = padNumber(fields.userNumber);
  const where = { friendOf: account, userNumber, ...(agreedWith && { publicKey: agreedWith }) };
  const friends = friendsInMemory(account);
  noteWrite(userNumber, account, options);
  const before = getFriendInPreferences(userNumber, account);
  const values = columnsFrom(fields);
  const change = () => writeFriend(updateStatement("friends", values, where));
  const publicKey = textFrom(fields.publicKey);
  const hasOtherKey = publicKey !== "" && publicKey !== before?.publicKey;
  const secret = textFrom(values.secretKey);
  const isNewlyBlocked = values.isBlockedByMe && !before?.isBlockedByMe;
  const isNewlyShutOut = values.isBlockedByFriend && !before?.isBlockedByFriend;
  const isAnswer = options.asked !== undefined;
  // An answer that knows of no block may come from a server that has forgotten it.
  if (isNewlyBlocked) values.blockedAt = getAccurateTime();
  else if (values.isBlockedByMe === false && !isAnswer) values.blockedAt = null;
  // Nor does one say which of the two has ended a contact.
  if (values.isInMyContacts !== undefined && !isAnswer && !options.isOthers) {
    values.removedAt = values.isInMyContacts ? null : getAccurateTime();
  }
  // In one commit, or a kill could leave a key that nobody noticed, or lose what was sealed with the last one.
  const [written] = await inOneCommit(() => {
    const noted = [
      hasOtherKey && noticeKeyOf({ userNumber, publicKey }, account),
      secret && keepReplacedSecret(userNumber, secret, account),
      (isNewlyBlocked || isNewlyShutOut) &&
        startUnseenTimers(createChatID(account, userNumber), account),
    ];
    return Promise.all([change(), ...noted]);
  });
  if (!written) throw agreedWith ? new OutrunError() : new Error("That friend isn't stored");
  // Read once more with its colour, since somebody may have written in between.
  const painted =
    !written.color && writeFriend(updateStatement("friends", { color: nextColor() }, where));
  const friend = (await painted) || written;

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

interface AddFriendOptions extends Pick<UpdateFriendOptions, "account" | "agreedAt">, Answer {
  /** The server isn't told of a new friend. */
  quiet?: boolean;
}

async function add(
  { ...given }: Given,
  { quiet, account = requireAccount(), ...basis }: AddFriendOptions,
): Promise<FriendRecord> {
  const userNumber = padNumber(given.userNumber);
  if (!userNumber) throw new Error("A friend needs a user number");
  const friends = friendsInMemory(account);
  const existing = await findFriend(account, userNumber);
  const merge = (stored: FriendRecord | null) =>
    update(given, stored, { ...basis, account, refreshSoon: true });
  if (existing) return merge(existing);

  const values = { ...columnsFrom(given), friendOf: account, color: nextColor() };
  noteWrite(userNumber, account, basis);
  const friend = await writeFriend(insertStatement("friends", values, { onConflict: "ignore" }));
  // Another call stored the same friend between the lookup and the insert.
  if (!friend) return merge(null);

  setFriendInPreferences(friend, account);
  holdFriend(friends, friend);
  contactsRefresh.request();
  if (!quiet) announcement.request();
  return friend;
}

/**
 * Stores a new friend under the next colour, or updates the stored one. A new one needs a secret. The
 * contact screens follow soon after.
 */
export function addFriend(
  fields: FriendInput,
  quiet = false,
  account?: string,
): Promise<FriendRecord> {
  return add(fields, { quiet, account });
}

/** Like `addFriend`, for what the server has answered. */
export function storeFriendAnswer(
  answer: FriendFields & Pick<ReferralAnswer, "userNumber">,
  options: AddFriendOptions & { asked: Asked; agreedAt: Asked },
): Promise<FriendRecord> {
  return add(answer, options);
}

export async function deleteFriendByNumber(
  number: string | number,
  account = currentAccount(),
): Promise<void> {
  const userNumber = padNumber(number);
  noteFriendChange(userNumber, account);
  void forgetPicture(getFriendInPreferences(userNumber, account) ?? {});
  await deleteRows("friends", { friendOf: account, userNumber });
  friendsInMemory(account).delete(userNumber);
  removeFriendFromPreferences(userNumber, account);
}

/** Deletes the account's friends, with their copies in memory and in the preferences. */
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
