/** The catalogue can be fetched again at any time, so a failure here is logged and no more. */

import { tolerate } from "@/core/debugLog";
import { globalState } from "@/core/globalState";
import { getAccurateTime } from "@/core/time/clock";
import type { SqlParam } from "@/device";
import { timeFrom } from "@/wire/fields";
import {
  OWN_OF_STICKER,
  type StickerInput,
  type StickerRecord,
  toSticker,
} from "@/wire/records/sticker";
import { currentAccount } from "../engine/account";
import { deleteRows, readRows, updateRows, write, writeAll } from "../engine/execute";
import { insertStatement, without } from "../engine/statements";

const RECENT_LIMIT = 30;
/**
 * Needs the join with sentStickers, where `lastSentAt` comes from. SQLite sorts null last in
 * descending order, so stickers never sent follow in their catalogue sequence.
 */
export const LAST_SENT_FIRST = "lastSentAt DESC, stickerSequence";

/**
 * The columns in `OWN_OF_STICKER` are taken out after the conversion, so an incoming sticker can't
 * overwrite them with its own values or with defaults.
 */
export const describedBy = (sticker: StickerInput) => without(toSticker(sticker), OWN_OF_STICKER);

/**
 * Serves stickers and pack icons alike; each updater maps `path` and `data` to the columns of its
 * own table.
 */
export interface DownloadResult {
  path: string;
  isDownloaded: boolean;
  isDownloadFailed: boolean;
  /** The text of an animation, which is kept inline. */
  data: string;
}

export async function selectStickers(
  clauses: string,
  params: readonly SqlParam[] = [],
): Promise<StickerRecord[]> {
  // `clauses` becomes part of the SQL text, so values belong in `params`. A failed read looks like
  // an empty result.
  const reading = readRows(`SELECT * FROM stickers ${clauses}`, params);
  return (await tolerate("Reading the stickers", reading, [])).map(toSticker);
}

/** Reads stickers, with how often the signed-in account has sent each. */
export async function selectWithOwnCounts(
  clauses: string,
  params: readonly SqlParam[] = [],
): Promise<StickerRecord[]> {
  // The account is matched in the join and not in WHERE, so a sticker it never sent stays in the
  // result, with null for the sent columns.
  const sql = `SELECT * FROM stickers
    LEFT JOIN sentStickers ON sentBy = ? AND sentCode = stickerCode ${clauses}`;
  // The account goes first because its placeholder stands before those in `clauses`.
  const reading = readRows(sql, [currentAccount(), ...params]);
  const rows = await tolerate("Reading the sent stickers", reading, []);
  return rows.map((row) =>
    toSticker({ ...row, sentCount: row.timesSent, lastSent: row.lastSentAt }),
  );
}

/** Makes these the whole catalogue. Those that stay keep their download. */
export async function replaceStickers(stickers: readonly StickerInput[]): Promise<void> {
  // One JSON text carries all the codes, so their number doesn't run into the limit on parameters.
  // For an empty list NOT IN holds for every row, and the table is emptied.
  const codes = JSON.stringify(stickers.map(({ stickerCode }) => stickerCode));
  const gone = "DELETE FROM stickers WHERE stickerCode NOT IN (SELECT value FROM json_each(?))";
  const rows = stickers.map((sticker) =>
    insertStatement("stickers", describedBy(sticker), { onConflict: { keep: OWN_OF_STICKER } }),
  );
  await writeAll([{ sql: gone, params: [codes] }, ...rows]);
}

/** Pages count from 0; null past the end. */
export async function getStickers(page: number): Promise<StickerRecord[] | null> {
  const size = globalState.stickersPageSize;
  // With a page size of 50, page 2 skips 100 rows. The fixed order by `stickerId` keeps pages from
  // overlapping.
  const stickers = await selectStickers("ORDER BY stickerId LIMIT ? OFFSET ?", [size, size * page]);
  return stickers.length > 0 ? stickers : null;
}

export function getStickersByCategory(
  categoryCode: string,
  packName: string,
): Promise<StickerRecord[]> {
  const clauses = `WHERE categoryCode = ? AND stickerPackName = ? ORDER BY ${LAST_SENT_FIRST}`;
  return selectWithOwnCounts(clauses, [categoryCode, packName]);
}

export function getRecentStickers(): Promise<StickerRecord[]> {
  // The comparison also drops stickers the account never sent, whose `timesSent` is null after the
  // join.
  const clauses = `WHERE timesSent > 0 ORDER BY ${LAST_SENT_FIRST} LIMIT ?`;
  return selectWithOwnCounts(clauses, [RECENT_LIMIT]);
}

export async function updateStickerSentCount(stickerCode: string): Promise<void> {
  const account = currentAccount();
  // Without an account there is nobody to count for.
  if (!account) return;
  const lastSentAt = timeFrom(getAccurateTime());
  const first = { sentBy: account, sentCode: stickerCode, timesSent: 1, lastSentAt };
  const { sql, params } = insertStatement("sentStickers", first);
  // The first sending stores 1. The next one conflicts with that row and makes it 2, and
  // `excluded` hands over the new time.
  const again = "SET timesSent = timesSent + 1, lastSentAt = excluded.lastSentAt";
  const counted = write(`${sql} ON CONFLICT DO UPDATE ${again}`, params);
  await tolerate("Counting a sent sticker", counted);
}

export async function updateStickerDownloadStatus(
  stickerCode: string,
  { path, data, isDownloaded, isDownloadFailed }: DownloadResult,
): Promise<void> {
  const result = { stickerPath: path, stickerData: data, isDownloaded, isDownloadFailed };
  await updateRows("stickers", result, { stickerCode });
}

export async function deleteStickerByStickerCode(stickerCode: string): Promise<void> {
  await tolerate("Deleting a sticker", deleteRows("stickers", { stickerCode }));
}

export async function clearStickers(): Promise<void> {
  await write("DELETE FROM stickers");
}
