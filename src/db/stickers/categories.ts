import {
  type StickerCategoryInput,
  type StickerCategoryRecord,
  toStickerCategory,
} from "@/wire/records/sticker";
import { findRow, insertRow, orElse, readRows, writeAll } from "../engine/execute";
import { insertStatement } from "../engine/statements";

/** A stored category is never changed. Never rejects. */
export async function addStickerCategory(category: StickerCategoryInput): Promise<void> {
  const { categoryId, ...row } = toStickerCategory(category);
  await orElse(insertRow("stickerCategories", row, { onConflict: "ignore" }), null);
}

/** Makes these the whole list, in this order. */
export async function replaceStickerCategories(
  categories: readonly StickerCategoryInput[],
): Promise<void> {
  const rows = categories.map((category) => {
    const { categoryId, ...row } = toStickerCategory(category);
    return insertStatement("stickerCategories", row, { onConflict: "ignore" });
  });
  await writeAll([{ sql: "DELETE FROM stickerCategories" }, ...rows]);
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
