import { requireCurrentUser } from "@/core/account";
import { type Asked, LONG_AGO, OutrunError } from "@/core/async/newestWord";
import { EListners } from "@/core/channels";
import { logFailure, tolerate } from "@/core/debugLog";
import { emitLocalEvent } from "@/core/events";
import { filterSpecialNumbersFromFriends } from "@/core/helpers/people";
import { syncLoadingState } from "@/core/store/syncLoadingState";
import { dbService } from "@/db";
import { isDiskFull } from "@/device/errors";
import { socketService } from "@/transport";
import { textFrom } from "@/wire/fields";
import { recordFrom } from "@/wire/json";
import { type ReferralAnswer, referralRecordSchema } from "@/wire/records/account";
import type { FriendRecord } from "@/wire/records/friend";
import { getFriendFromServer } from "./lookup";
import { assertSignedIn, storeFriend } from "./store";

export function markContactsDone(): void {
  syncLoadingState.setContactsDone();
  emitLocalEvent(EListners.syncLoadingStep, { type: "contacts" });
}

export async function allFriendNumbers(): Promise<string[]> {
  return (await dbService.getAllFriendsNumbers()).map(({ userNumber }) => userNumber);
}

/** The server refuses a longer list, and large groups bring thousands of strangers. */
const MOST_NAMED = 5000;

/**
 * For an event that names everybody: the numbers in lots, one event for each. An account that knows
 * nobody gets one empty lot.
 */
export async function friendNumbersInLots(account: string): Promise<string[][]> {
  const numbers = (await dbService.getAllFriendsNumbers(account)).map((row) => row.userNumber);
  const count = Math.max(1, Math.ceil(numbers.length / MOST_NAMED));
  return Array.from({ length: count }, (_, lot) =>
    numbers.slice(lot * MOST_NAMED, (lot + 1) * MOST_NAMED),
  );
}

/** If something newer is known of the friend, the server is asked once more. */
async function storeListed(record: ReferralAnswer, account: string, asked: Asked) {
  try {
    return await storeFriend(record, { quiet: true, account, asked });
  } catch (error) {
    if (!(error instanceof OutrunError)) throw error;
    return getFriendFromServer(record.userNumber, account);
  }
}

/**
 * Stores the friends in list order. A record that can't be stored doesn't cost the others. But on a
 * full disk all of them fail.
 */
async function storeFriends(
  records: readonly unknown[],
  account: string,
  asked: Asked,
  onProgress?: (share: number) => void,
): Promise<FriendRecord[]> {
  const stored: FriendRecord[] = [];
  for (const [index, record] of records.entries()) {
    onProgress?.(index / records.length);
    try {
      stored.push(await storeListed(referralRecordSchema.parse(record), account, asked));
    } catch (error) {
      if (isDiskFull(error)) throw error;
      logFailure("Storing a friend", error);
    }
    assertSignedIn(account);
  }
  return stored;
}

interface PagedRun {
  /** By number. */
  stored: Map<string, FriendRecord>;
  ended: Promise<void>;
}

let pagedRun: PagedRun | undefined;

/** Fetches the friend list by `fetchPages`, which never rejects. */
export async function syncByPages(fetchPages: () => Promise<void>): Promise<void> {
  const run: PagedRun = { stored: new Map(), ended: fetchPages() };
  pagedRun = run;
  await run.ended;
  if (pagedRun === run) pagedRun = undefined;
}

/** A page of the list, and when it was asked for. */
export async function processFriends(
  records: readonly unknown[],
  asked: Asked,
  isLastPage = false,
  onProgress?: (share: number) => void,
): Promise<void> {
  const friends = await storeFriends(records, requireCurrentUser(), asked, onProgress);
  for (const friend of friends) pagedRun?.stored.set(friend.userNumber, friend);
  if (isLastPage) markContactsDone();
}

/**
 * At a sign-in the pages bring the same friends, and newer records: from here, only those that the
 * pages lack are stored.
 */
export async function processUserFriendsOnLogin(records: readonly unknown[]): Promise<void> {
  const account = requireCurrentUser();
  const { stored, ended } = pagedRun ?? {};
  await ended;
  assertSignedIn(account);
  const storedOf = (record: unknown) => stored?.get(textFrom(recordFrom(record).userNumber));
  const missing = records.filter((record) => !storedOf(record));
  const known = records.flatMap((record) => storedOf(record) ?? []);
  // What a full disk leaves out comes with the next connection.
  const added = await tolerate("Storing the friends", storeFriends(missing, account, LONG_AGO), []);
  assertSignedIn(account);
  markContactsDone();
  if (known.length + added.length > 0) dbService.announceFriends();
}

/** Tells the server whom this device knows, before the pages of the re-sync are asked for. */
export async function startSyncingFriends(): Promise<void> {
  const numbers = filterSpecialNumbersFromFriends(await allFriendNumbers());
  await socketService.askServer("fetchFriendsFromSql", numbers.join(","));
}
