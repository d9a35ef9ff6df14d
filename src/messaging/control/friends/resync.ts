import { currentUserNumber, requireCurrentUser } from "@/core/account";
import { askingNow } from "@/core/async/newestWord";
import { createKeyedQueue } from "@/core/async/serial";
import { corvelService } from "@/core/corvel";
import { tolerate } from "@/core/debugLog";
import { filterSpecialNumbersFromFriends } from "@/core/helpers/people";
import { prefs } from "@/core/prefs";
import { getAccurateTime } from "@/core/time/clock";
import { dbService } from "@/db";
import { socketService } from "@/transport";
import { EScoketEvents } from "@/wire/enums";
import { ExpectedError } from "@/wire/expected";
import { numberFrom } from "@/wire/fields";
import { isRecord } from "@/wire/json";
import { friendsPageReplyShape } from "@/wire/socket/replies";
import { checked } from "@/wire/socket/shapes";
import { type FriendListReply, getAllFriends } from "../../friends/lists";
import { unhurried } from "../../friends/lookup";
import { assertSignedIn } from "../../friends/store";
import {
  allFriendNumbers,
  markContactsDone,
  processFriends,
  startSyncingFriends,
  syncByPages,
} from "../../friends/sync";
import { hasToldSince } from "../locks/unsentSettings";
import { getFriendFromServerAndGenerateKey } from "./friendInfo";

type Progress = ReturnType<typeof prefs.REQUIRE_FRIENDS_V8.of>;
/** Gets a share from 0 to 1. */
type OnProgress = (share: number) => void;

const oneRunAtATime = createKeyedQueue();

async function confirmFinalList(account: string): Promise<void> {
  const numbers = await allFriendNumbers();
  assertSignedIn(account);
  const list = filterSpecialNumbersFromFriends(numbers).join(",");
  await socketService.askServer("updateFriendsForce", list);
  assertSignedIn(account);
  await corvelService.set({ syncFriends: true });
}

/** Gives whether there is a further page. */
async function storePage(
  pageNumber: number,
  account: string,
  stored: Progress,
  onProgress?: OnProgress,
): Promise<boolean> {
  assertSignedIn(account);
  const askedAt = getAccurateTime();
  const asked = askingNow();
  const reply = await socketService.askServer(EScoketEvents.reSyncFriends, { pageNumber });
  const page = checked(friendsPageReplyShape, reply);
  if (!page) throw new ExpectedError(`The server gave no page ${pageNumber} of the friend list`);
  const { items, hasNextPage } = page;
  const pages = Math.max(pageNumber, numberFrom(page.totalPages));
  // The page's arrival is the first half of its share, its friends are the second.
  const report = (share: number) => onProgress?.((pageNumber - 0.5 + share / 2) / pages);
  report(0);

  assertSignedIn(account);
  await processFriends(items, asked, !hasNextPage, report);
  if (!hasToldSince(askedAt, account)) {
    const friends = items.filter(isRecord);
    const taken = dbService.syncFriendScreenshotSettings(friends, pageNumber === 1, account);
    await tolerate("Taking over the screenshot settings", taken);
  }
  assertSignedIn(account);
  if (!hasNextPage) await confirmFinalList(account);

  // Saved last: a run that is cut off before this line asks for the same page again.
  const progress = { syncCompletion: !hasNextPage, syncPage: pageNumber + 1 };
  await stored.save(progress);
  return hasNextPage;
}

const nextPage = (stored: Progress) => Math.max(1, numberFrom(stored.get().syncPage));

async function resync(account: string): Promise<void> {
  assertSignedIn(account);
  const stored = prefs.REQUIRE_FRIENDS_V8.of(account);
  if (stored.get().syncCompletion === true) return markContactsDone();

  let page = nextPage(stored);
  if (page === 1) await startSyncingFriends();
  while (await storePage(page, account, stored)) page++;
}

/**
 * Rebuilds the friend list for somebody who waits for it. A run that was cut off goes on at its next
 * page, and any other begins at the first. Rejects when the server falls silent.
 */
export async function rebuildFriends(onProgress?: OnProgress): Promise<void> {
  const account = requireCurrentUser();
  await oneRunAtATime(account, async () => {
    assertSignedIn(account);
    const stored = prefs.FORCE_SYNC_FRIENDS_V1.of(account);
    if (stored.get().syncCompletion === true) stored.remove();
    await startSyncingFriends();
    let page = nextPage(stored);
    while (await storePage(page, account, stored, onProgress)) page++;
  });
}

/** Fetches the whole friend list once, page by page, and goes on where the last run stopped. */
export async function friendsOnSocketSync(): Promise<void> {
  const account = currentUserNumber();
  await syncByPages(() =>
    tolerate(
      "Fetching the friend list",
      oneRunAtATime(account, () => resync(account)),
    ),
  );
}

/** The merged friend list. Everybody on it is fetched anew, without waiting for that. */
export async function listAndRefreshFriends(): Promise<FriendListReply> {
  const account = requireCurrentUser();
  const reply = await getAllFriends();
  if (reply.status === "OK") {
    for (const { userNumber } of reply.data) {
      void unhurried(() => getFriendFromServerAndGenerateKey(userNumber, account));
    }
  }
  return reply;
}
