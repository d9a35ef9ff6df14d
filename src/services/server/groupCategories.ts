/*
 * Checks the server's reply for group categories and fills the local database with them while that
 * holds none.
 */
import * as z from "zod/mini";
import { logFailure } from "@/core/debugLog";
import { dbService } from "@/db";
import { checked, idShape, textShape } from "@/wire/socket/shapes";

const categoriesShape = z.object({
  status: z.literal("ok"),
  data: z.array(
    z.object({
      categoryId: idShape,
      categoryName: textShape,
      categoryDescription: textShape,
      categoryIconUrl: textShape,
    }),
  ),
});

/** Only the first list is stored: later ones never change it. */
export async function handleGroupCategoriesLocalized(reply: unknown): Promise<void> {
  const categories = checked(categoriesShape, reply)?.data;
  try {
    // A reply of another shape gives no list, and the database isn't even asked.
    if (!categories || (await dbService.getAllGroupCategories()).length > 0) return;
    for (const category of categories) await dbService.addGroupCategory(category);
  } catch (error) {
    // Caught here, a failed read or write doesn't reject the caller's promise.
    logFailure("Storing the group categories", error);
  }
}
