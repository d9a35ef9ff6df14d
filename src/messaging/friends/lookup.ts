import { apiService } from "@/api";
import { isFaultOfLine, RefusalError } from "@/api/errors";
import { currentUserNumber, requireCurrentUser } from "@/core/account";
import { askForNewest, askingNow, OutrunError } from "@/core/async/newestWord";
import { createLanes, createSharedRuns } from "@/core/async/serial";
import { within } from "@/core/async/within";
import { type Corvel, corvelService } from "@/core/corvel";
import { logFailure } from "@/core/debugLog";
import { isSpecialNumber } from "@/core/helpers/people";
import { isSocketConnected } from "@/core/state/socket";
import { dbService } from "@/db";
import { createChatID as chatOf } from "@/wire/chatId";
import { ExpectedError } from "@/wire/expected";
import { formatNumber, padNumber } from "@/wire/numbers";
import { type FriendProfile, type FriendRecord, friendFrom } from "@/wire/records/friend";
import { isSettled, noteNews, settle } from "./settled";
import { assertSignedIn, generateKey, storeFriend } from "./store";

/**
 * For look-ups that nobody waits for. After weeks without a connection, or in a large group, there are
 * hundreds, and they would all be ahead of one that somebody waits for.
 */
export const unhurried = createLanes(2);

const lookupsInFlight = createSharedRuns<FriendRecord>();

export function creator(): Corvel {
  return corvelService.get();
}

/** The signed-in account's chat with somebody. */
export function createChatID(userNumber: string): string {
  return chatOf(currentUserNumber(), padNumber(userNumber));
}

/** A contact who is still listed under the bare number was never really added. */
export function isFriend({ isInMyContacts, userName, userNumber }: FriendProfile): boolean {
  return isInMyContacts && userName !== formatNumber(userNumber);
}

/**
 * Fetches, keys and stores a person as he is after the last change that is known here. Rejects with a
 * `RefusalError` when there is no such account.
 */
export async function getFriendFromServer(
  number: string,
  account = requireCurrentUser(),
): Promise<FriendRecord> {
  const userNumber = padNumber(number);
  const look = () =>
    askForNewest(async (asked) => {
      // Many wait for their turn. Asked by another account, the server would tell what it has of him.
      assertSignedIn(account);
      const reply = await apiService.getUserReferral(userNumber);
      if (reply.status === "error") throw new RefusalError(reply.data);
      // The server is never told of official accounts.
      const quiet = isSpecialNumber(userNumber);
      const friend = await storeFriend(reply.data, { account, quiet, asked });
      // Others who heard of a change while this answer was stored share this look-up.
      if (dbService.isFriendOutrun(userNumber, account, asked)) throw new OutrunError();
      return friend;
    });
  return lookupsInFlight(`${account}:${userNumber}`, look);
}

/** Call it after hearing that somebody has changed: a look-up that is under way may not know of that yet. */
export function getChangedFriend(
  number: string,
  account = requireCurrentUser(),
): Promise<FriendRecord> {
  dbService.noteFriendChange(number, account);
  noteNews(number, account);
  return getFriendFromServer(number, account);
}

/** The first may have left before the friend changed, or have been lost. */
const MOST_QUESTIONS = 2;
/** After this long, none is repeated. */
const PATIENCE_MS = 5000;

/**
 * To be waited for before anything is sealed for the friend: if he has changed his key, he couldn't read
 * it. Takes no time if the server has been asked in this connection, and nothing has been heard of him since.
 * Never rejects. Without an answer the key at hand has to do, and without a connection nothing leaves anyway.
 */
export async function settleFriend(number: string, account: string): Promise<void> {
  const isSoon = within(PATIENCE_MS);
  for (let count = 0; !isSettled(number, account) && isSocketConnected(); count++) {
    if (count === MOST_QUESTIONS || !isSoon()) return settle(number, account, askingNow());
    try {
      await getFriendFromServer(number, account);
    } catch (error) {
      logFailure("Asking for a friend's key", error);
      if (!isFaultOfLine(error)) return settle(number, account, askingNow());
    }
  }
}

/** The own number gives the own profile, in the form of a friend. */
export async function checkIfFriends(
  number: string,
): Promise<{ isFriend: boolean; user: FriendRecord }> {
  const account = requireCurrentUser();
  const userNumber = padNumber(number);
  if (!userNumber) throw new Error("Nobody can be looked up without a number");
  if (userNumber === account) return { isFriend: true, user: friendFrom(creator()) };
  const user =
    (await dbService.getFriendByNumber(userNumber, account)) ??
    (await getFriendFromServer(userNumber, account));
  return { isFriend: isFriend(user), user };
}

/** For names and pictures: the copy in the preferences answers without the database. */
export async function getFriendFromNativeSettings(number: string): Promise<FriendProfile> {
  return dbService.getFriendInPreferences(number) ?? (await checkIfFriends(number)).user;
}

export async function getFreindFromServerAndUpdateToDB(
  number: string,
  forceRefresh = false,
): Promise<FriendRecord> {
  const account = requireCurrentUser();
  const stored = forceRefresh ? null : await dbService.getFriendByNumber(number, account);
  return stored ?? getFriendFromServer(number, account);
}

const savesInFlight = createSharedRuns<unknown>();

/** All who look for him at once share one search: who just missed him in the database would ask the server once more. */
export async function checkFriendAndSave(number: string): Promise<void> {
  const name = `${requireCurrentUser()}:${padNumber(number)}`;
  await savesInFlight(name, () => getFreindFromServerAndUpdateToDB(number));
}

/** Both halves of the key that the account shares with itself are here. */
async function keyedSelf(account: string) {
  assertSignedIn(account);
  return generateKey(friendFrom(creator()));
}

/** The friend with an agreed key, fetched once more if need be. Nothing may be sent without it. */
export async function requireKeyedFriend(
  number: string,
  account = requireCurrentUser(),
): Promise<FriendRecord> {
  const stored = await dbService.getFriendByNumber(number, account);
  const obtain = () =>
    padNumber(number) === account ? keyedSelf(account) : getFriendFromServer(number, account);
  const friend = stored?.secretKey ? stored : await obtain();
  if (!friend.secretKey) throw new ExpectedError("No key is agreed with this person");
  return friend;
}
