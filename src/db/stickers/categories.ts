import {
  type StickerCategoryInput,
  type StickerCategoryRecord,
  toStickerCategory,
} from "@/wire/records/sticker";
import { findRow, insertRow, orElse, readRows } from "../engine/execute";

/** A stored category is never changed. Never rejects. */
export async function addStickerCategory(category: StickerCategoryInput): Promise<void> {
  const { categoryId, ...row } = toStickerCategory(category);
  await orElse(insertRow("stickerCategories", row, { onConflict: "ignore" }), null);
}

export async function getStickerCategoryByCode(
  categoryCode: string,
): Promise<StickerCategoryRecord | null> {
  const row = await orElse(findRow("stickerCategories", { categoryCode }), null);
  return row && toStickerCategory(row);
}

export async function getAllStickerCategories(): Promise<StickerCategoryRecord[] | null> {
  const rows = await orElse(readRows("SELECT * FROM stickerCategories ORDER BY categoryId"), []);
  return rows.length > 0 ? rows.map(toStickerCategory) : null;
}
