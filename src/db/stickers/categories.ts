/*
 * Stores the sticker categories and reads them back in the order they were stored. The writers
 * drop `categoryId`, so the database numbers the rows, and the reader sorts by that number.
 */
import { tolerate } from "@/core/debugLog";
import {
  type StickerCategoryInput,
  type StickerCategoryRecord,
  toStickerCategory,
} from "@/wire/records/sticker";
import { insertRow, readRows, writeAll } from "../engine/execute";
import { insertStatement } from "../engine/statements";

/** A stored category is never changed. Never rejects. */
export async function addStickerCategory(category: StickerCategoryInput): Promise<void> {
  const { categoryId, ...row } = toStickerCategory(category);
  const stored = insertRow("stickerCategories", row, { onConflict: "ignore" });
  await tolerate("Storing a sticker category", stored);
}

/** Makes these the whole list, in this order. */
export async function replaceStickerCategories(
  categories: readonly StickerCategoryInput[],
): Promise<void> {
  const rows = categories.map((category) => {
    const { categoryId, ...row } = toStickerCategory(category);
    return insertStatement("stickerCategories", row, { onConflict: "ignore" });
  });
  // The old rows have to go first: a stored row that conflicts with a new one would make the
  // insert be ignored, and then be deleted itself.
  await writeAll([{ sql: "DELETE FROM stickerCategories" }, ...rows]);
}

export async function getAllStickerCategories(): Promise<StickerCategoryRecord[] | null> {
  const reading = readRows("SELECT * FROM stickerCategories ORDER BY categoryId");
  const rows = await tolerate("Reading the sticker categories", reading, []);
  // A failed read arrives here as an empty list, so null stands for both.
  return rows.length > 0 ? rows.map(toStickerCategory) : null;
}
