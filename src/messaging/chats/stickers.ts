/*
 * Serves the sticker categories and packs from the database and turns to the server only when the
 * database has no answer, storing what comes back.
 */
import { apiService } from "@/api";
import { RefusalError } from "@/api/errors";
import { dbService } from "@/db";
import type { ApiReply } from "@/wire/records/account";
import type { StickerCategoryRecord, StickerPackRecord } from "@/wire/records/sticker";

async function fetchAndStore<Item>(
  request: Promise<ApiReply<Item[]>>,
  store: (item: Item) => Promise<void>,
): Promise<Item[]> {
  const reply = await request;
  // Thrown before the first write, so a refusal leaves the stored stickers as they were.
  if (reply.status === "error") throw new RefusalError(reply.data);
  await Promise.all(reply.data.map(store));
  return reply.data;
}

export async function getStickerCategories(): Promise<StickerCategoryRecord[]> {
  // Only null or undefined leads to the server: an empty list counts as an answer.
  return (
    (await dbService.getAllStickerCategories()) ??
    fetchAndStore(apiService.getStickersCategories(), dbService.addStickerCategory)
  );
}

/** The server sends the packs of all categories at once. */
export async function getStickerPacks(categoryCode: string): Promise<StickerPackRecord[]> {
  const stored = await dbService.getStickerPacksByCategoryCode(categoryCode);
  if (stored) return stored;
  // The reply mixes the categories, so its return value is ignored and the wanted category is read
  // back.
  await fetchAndStore(apiService.getStickerPacks(), dbService.addStickerPack);
  return (await dbService.getStickerPacksByCategoryCode(categoryCode)) ?? [];
}

export const loadStickers = dbService.getStickers;
export const updateSticker = dbService.updateStickerDownloadStatus;
export const updatePackIcon = dbService.updatePackIconDownloadStatus;
