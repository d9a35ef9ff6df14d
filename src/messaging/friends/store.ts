import { currentUserNumber, requireCurrentUser } from "@/core/account";
import { corvelService, ownRecord } from "@/core/corvel";
import { getAccurateTime } from "@/core/time/clock";
import { dbService } from "@/db";
import { cryptoService } from "@/transport";
import { createChatID } from "@/wire/chatId";
import { ExpectedError } from "@/wire/expected";
import { textFrom } from "@/wire/fields";
import { isOn } from "@/wire/json";
import { padNumber } from "@/wire/numbers";
import type { FriendInput, FriendRecord } from "@/wire/records/friend";

const HAS_ZONE = /(?:Z|[+-]\d\d:?\d\d)$/i;

/** The server's dates are UTC whether they say so or not. The present, when there is none. */
function millisecondsOf(serverDate: unknown): string {
  const text = textFrom(serverDate).trim();
  if (/^\d+$/.test(text)) return text;
  const time = Date.parse(HAS_ZONE.test(text) ? text : `${text.replace(" ", "T")}Z`);
  return String(Number.isNaN(time) ? getAccurateTime() : time);
}

/** The private key at hand is the signed-in account's, and must agree no key for another. */
export function assertSignedIn(account: string): void {
  if (currentUserNumber() !== account)
    throw new ExpectedError("Another account has signed in meanwhile");
}

/** Hears when the account leaves this phone. The result ends it. */
export function onSignedOut(account: string, listener: () => void): () => void {
  return ownRecord.subscribe(() => {
    if (ownRecord.get().userNumber !== account) listener();
  });
}

/** A copy with the agreed key. It has none when none can be agreed, so storing it keeps the old. */
export async function generateKey<Friend extends { publicKey?: unknown }>(
  friend: Friend,
): Promise<Friend & { secretKey: string | undefined }> {
  const secretKey = await cryptoService.getSharedSecretKey({
    myPrivateKey: corvelService.get().privateKey ?? "",
    otherUserPublicKey: textFrom(friend.publicKey),
  });
  return { ...friend, secretKey: secretKey || undefined };
}

/**
 * Favourites are chosen on the phones; the server's record only carries the default. A chat and the person
 * in it are favourites together, and a backup brings the chat alone.
 */
function isWithFavouriteChat({ userNumber, isInMyContacts }: FriendInput, account: string) {
  const chatId = createChatID(account, padNumber(userNumber));
  return isOn(isInMyContacts) && dbService.getChatDetailsInPrefrences(chatId, account)?.isFavorite;
}

export interface StoreFriendOptions {
  /** The server isn't told of a new friend; for a caller that announces a whole batch. */
  quiet?: boolean;
  account?: string;
}

/** Stores a person as the server describes them, with the key agreed anew. */
export async function storeFriend(
  record: FriendInput,
  { quiet = false, account = requireCurrentUser() }: StoreFriendOptions = {},
): Promise<FriendRecord> {
  assertSignedIn(account);
  const keyed = await generateKey(record);
  const stored = await dbService.getFriendByNumber(record.userNumber, account);
  const friend = {
    ...keyed,
    secretKey: keyed.secretKey ?? (stored ? undefined : ""),
    dateModified: millisecondsOf(record.dateModified),
    isFavorite: stored ? undefined : record.isFavorite || isWithFavouriteChat(record, account),
  };
  return dbService.addFriend(friend, quiet, account);
}

export async function generateFriendSecretKeyAndUpdateInDB(
  friend: FriendInput,
): Promise<FriendRecord> {
  const account = requireCurrentUser();
  return dbService.updateFriend(await generateKey(friend), null, { account });
}
