/** Keeps this phone's copy of the server's sticker catalogue in step. Files come when they are shown. */
import { apiService } from "@/api";
import { RefusalError } from "@/api/errors";
import { delay } from "@/core/async/deadline";
import { EListners } from "@/core/channels";
import { logFailure } from "@/core/debugLog";
import { emitLocalEvent } from "@/core/events";
import { globalState } from "@/core/globalState";
import { prefService, prefs } from "@/core/prefs";
import { dbService } from "@/db";
import type { ApiReply } from "@/wire/records/account";
import type { StickerRecord } from "@/wire/records/sticker";
import type { StickerEngine } from "../engines";

type Settings = Parameters<StickerEngine["proceedStickersValidation"]>[0];
type Step = (date: string) => Promise<void>;

const ATTEMPTS = 7;
const FIRST_PAUSE_MS = 1000;

/**
 * Turns a refusal into an exception, so that `insist` repeats it just like a request that failed.
 */
function dataOf<Data>(reply: ApiReply<Data>): Data {
  if (reply.status === "error") throw new RefusalError(reply.data);
  return reply.data;
}

/** Asks again after ever longer pauses. */
async function insist<Data>(request: () => Promise<ApiReply<Data>>): Promise<Data> {
  // Six tries, followed by pauses of 1, 2, 4, 8, 16 and 32 seconds. The seventh stands outside the
  // loop, so its error reaches the caller.
  for (let attempt = 1; attempt < ATTEMPTS; attempt++) {
    try {
      return dataOf(await request());
    } catch (error) {
      logFailure("Fetching stickers", error);
      await delay(FIRST_PAUSE_MS * 2 ** (attempt - 1));
    }
  }
  return dataOf(await request());
}

/** Until a page brings nothing new. */
async function allPages<Item extends { stickerCode: string }>(
  request: (page: number) => Promise<ApiReply<Item[]>>,
): Promise<Item[]> {
  // Keyed by code, so a sticker that shows up on two pages counts once. An empty page, or one with
  // known codes only, leaves the size as it was and ends the loop.
  const items = new Map<string, Item>();
  for (let page = 0; ; page++) {
    const known = items.size;
    for (const item of await insist(() => request(page))) items.set(item.stickerCode, item);
    if (items.size === known) return [...items.values()];
  }
}

/** Stickers name their pack in the app's language, so both change in one commit, categories too. */
async function syncStickers(date: string): Promise<void> {
  // Read before the requests. If it changes while they run, the next pass sees that the stored
  // language differs and fetches again.
  const language = prefService.getDefaultLanguage();
  const isCurrent =
    prefs.STICKERS_UPDATE_DATE.get() === date && prefs.STICKERS_UPDATE_LANGUAGE.get() === language;
  if (isCurrent) return;
  // If one of the three fails for good, nothing is replaced and the old catalogue stays whole.
  const [stickers, packs, categories] = await Promise.all([
    allPages<StickerRecord>((page) => apiService.getStickers(page, globalState.stickersPageSize)),
    insist(apiService.getStickerPacks),
    insist(apiService.getStickersCategories),
  ]);
  await dbService.inOneCommit(() =>
    Promise.all([
      dbService.replaceStickers(stickers),
      dbService.replaceStickerPacks(packs),
      dbService.replaceStickerCategories(categories),
    ]),
  );
  emitLocalEvent(EListners.stickersChanged);
  // Set after the commit: a pass that fails earlier leaves the old date, and the next one repeats
  // the work.
  prefs.STICKERS_UPDATE_DATE.set(date);
  prefs.STICKERS_UPDATE_LANGUAGE.set(language);
}

async function syncDeletedStickers(date: string): Promise<void> {
  // The date of the last completed step goes along with each request. It changes only after all
  // deletions, so an interrupted run asks from the same date again.
  const known = prefs.STICKERS_DELETED_DATE.get();
  if (known === date) return;
  const withdrawn = await allPages((page) =>
    apiService.getDeletedStickers(page, globalState.stickersPageSize, known),
  );
  for (const { stickerCode } of withdrawn) await dbService.deleteStickerByStickerCode(stickerCode);
  prefs.STICKERS_DELETED_DATE.set(date);
}

async function syncCategories(date: string): Promise<void> {
  if (prefs.STICKERS_CAT_ADDED_DATE.get() === date) return;
  // Asked once, without `insist`. A failure keeps the old date and waits for the next pass.
  await dbService.replaceStickerCategories(dataOf(await apiService.getStickersCategories()));
  prefs.STICKERS_CAT_ADDED_DATE.set(date);
}

/** The server sends all packs at once, whether some were added or the list was reworked. */
const syncPacks =
  (mark: "STICKERS_PACK_ADDED_DATE" | "STICKERS_PACK_UPDATE_DATE"): Step =>
  async (date) => {
    if (prefs[mark].get() === date) return;
    await dbService.replaceStickerPacks(dataOf(await apiService.getStickerPacks()));
    prefs[mark].set(date);
  };

/**
 * The order matters, because `pass` cuts this list at the first date that the settings lack.
 */
const STEPS: readonly (readonly [itemKey: string, sync: Step])[] = [
  ["STICKERS_UPDATE_DATE", syncStickers],
  ["STICKERS_DELETED_DATE", syncDeletedStickers],
  ["STICKERS_CAT_ADDED_DATE", syncCategories],
  ["STICKERS_PACK_ADDED_DATE", syncPacks("STICKERS_PACK_ADDED_DATE")],
  ["STICKERS_PACK_UPDATE_DATE", syncPacks("STICKERS_PACK_UPDATE_DATE")],
];

async function pass(settings: Settings): Promise<void> {
  const dates = STEPS.map(([key]) => settings.find(({ itemKey }) => itemKey === key)?.itemValue);
  // If one date is missing, the steps from there on are skipped.
  const known = dates.findIndex((date) => !date);
  // With dates for the first, second and fourth step, `known` is 2 and only the first two run. An
  // empty date counts as missing.
  const due = STEPS.slice(0, known < 0 ? STEPS.length : known);
  const work = due.map(([, sync], index) => sync(dates[index] ?? ""));
  // The steps run side by side, and each outcome is looked at, so one failure is logged without
  // stopping the others.
  for (const outcome of await Promise.allSettled(work)) {
    if (outcome.status === "rejected") logFailure("Syncing the stickers", outcome.reason);
  }
}

/**
 * The end of the chain of passes. Each new one is hung on it, so two never write the catalogue at
 * once, and the later one compares with the dates that the earlier one stored.
 */
let running: Promise<void> = Promise.resolve();

/** What fails is tried again at the next pass. Never rejects. */
export function proceedStickersValidation(settings: Settings): Promise<void> {
  running = running.then(() => pass(settings));
  return running;
}
