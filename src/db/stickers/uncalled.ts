/** Nothing in the app calls these. They are part of what this room offers. */

import { tolerate } from "@/core/debugLog";
import {
  type StickerCategoryRecord,
  type StickerInput,
  type StickerPackInput,
  type StickerPackRecord,
  type StickerRecord,
  toStickerCategory,
  toStickerPack,
  toWallpaper,
  type WallpaperRecord,
} from "@/wire/records/sticker";
import { currentAccount } from "../engine/account";
import { findRow, insertRow, write, writeAll } from "../engine/execute";
import { packUpdate } from "./packs";
import { describedBy, LAST_SENT_FIRST, selectStickers, selectWithOwnCounts } from "./stickers";

/**
 * Null means that there is no such category or that the read failed; the failure is only logged.
 */
export async function getStickerCategoryByCode(
  categoryCode: string,
): Promise<StickerCategoryRecord | null> {
  const reading = findRow("stickerCategories", { categoryCode });
  const row = await tolerate("Reading a sticker category", reading, null);
  return row && toStickerCategory(row);
}

/** Never rejects. */
export async function updateStickerPack(pack: StickerPackInput): Promise<void> {
  await tolerate("Updating a sticker pack", writeAll([packUpdate(pack)]));
}

export async function getStickerPackByCode(packCode: string): Promise<StickerPackRecord | null> {
  const row = await tolerate("Reading a sticker pack", findRow("stickerPacks", { packCode }), null);
  return row && toStickerPack(row);
}

export async function clearStickerPacksTable(): Promise<void> {
  await write("DELETE FROM stickerPacks");
}

/** A sticker that is stored already stays as it is. */
export async function addSticker(sticker: StickerInput): Promise<void> {
  const stored = insertRow("stickers", describedBy(sticker), { onConflict: "ignore" });
  await tolerate("Storing a sticker", stored);
}

/**
 * Reads without the join, so `sentCount` and `lastSent` come from the sticker row and not from the
 * signed-in account's own count.
 */
export function getAllStickers(): Promise<StickerRecord[]> {
  return selectStickers("ORDER BY stickerId");
}

export function getStickersByCategoryWithStickerPacks(
  categoryCode: string,
): Promise<StickerRecord[]> {
  // Takes in all packs of the category. The pack name sorts first, so each pack stays together and
  // the account's last sent stickers lead within it, not in the whole list.
  const clauses = `WHERE categoryCode = ? ORDER BY stickerPackName, ${LAST_SENT_FIRST}`;
  return selectWithOwnCounts(clauses, [categoryCode]);
}

export async function getWallpaperImageByDate(dateAdded: string): Promise<WallpaperRecord | null> {
  // The owner is part of the search, so a photo of another account with the same date isn't found.
  // There is no `tolerate` around it: a failed read rejects instead of giving null.
  const row = await findRow("wallpapers", { isWallpaperFor: currentAccount(), dateAdded });
  return row && toWallpaper(row);
}
