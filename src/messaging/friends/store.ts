import { currentUserNumber } from "@/core/account";
import { type Asked, askForNewest, askingNow } from "@/core/async/newestWord";
import { corvelService, ownRecord } from "@/core/corvel";
import { getAccurateTime } from "@/core/time/clock";
import { dbService } from "@/db";
import { cryptoService } from "@/transport";
import { createChatID } from "@/wire/chatId";
import { ExpectedError } from "@/wire/expected";
import { textFrom } from "@/wire/fields";
import { padNumber } from "@/wire/numbers";
import type { ReferralAnswer } from "@/wire/records/account";
import type { FriendRecord } from "@/wire/records/friend";
import { settle } from "./settled";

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

/**
 * A copy of the friend with the agreed key. If none can be agreed the copy has no key, so storing
 * it keeps the old one.
 */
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
function isWithFavouriteChat({ userNumber, isInMyContacts }: ReferralAnswer, account: string) {
  const chatId = createChatID(account, padNumber(userNumber));
  return isInMyContacts && dbService.getChatDetailsInPrefrences(chatId, account)?.isFavorite;
}

export interface StoreFriendOptions {
  /** The server isn't told of a new friend; for a caller that announces a whole batch. */
  quiet?: boolean;
  account: string;
  asked: Asked;
}

/**
 * Stores a person as the server describes them, with the key agreed anew. Rejects with an `OutrunError` once
 * something newer is known.
 */
export async function storeFriend(
  record: ReferralAnswer,
  { account, ...options }: StoreFriendOptions,
): Promise<FriendRecord> {
  assertSignedIn(account);
  const agreedAt = askingNow();
  const { secretKey, ...described } = await generateKey(record);
  const stored = await dbService.getFriendByNumber(record.userNumber, account);
  const friend = {
    ...described,
    // Without a secret the new key is good for nothing, so the working pair stays.
    publicKey: secretKey && record.publicKey,
    secretKey: secretKey ?? (stored ? undefined : ""),
    dateModified: millisecondsOf(record.dateModified),
    isFavorite: stored ? undefined : record.isFavorite || isWithFavouriteChat(record, account),
  };
  const answer = await dbService.storeFriendAnswer(friend, { ...options, account, agreedAt });
  settle(answer.userNumber, account, options.asked);
  return answer;
}

/** Agrees a stored friend's key anew, and once more if either of the two changes his own meanwhile. */
export function renewSecret(userNumber: string, account: string): Promise<void> {
  return askForNewest(async (agreedAt) => {
    const friend = await dbService.findFriend(account, userNumber);
    assertSignedIn(account);
    if (!friend) return;
    // Taken now, since the record changes in place.
    const { publicKey: agreedWith } = friend;
    const { secretKey } = await generateKey({ publicKey: agreedWith });
    if (!secretKey) return;
    const options = { account, skipRefresh: true, agreedAt, agreedWith };
    await dbService.updateFriend({ userNumber, secretKey }, null, options);
  });
}
