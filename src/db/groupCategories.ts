/*
 * Stores group categories with their defaults filled in, and reads them back in the order of their
 * ids. A failed insert rejects, while a failed read gives an empty list.
 */
import { tolerate } from "@/core/debugLog";
import type { SqlResult } from "@/device";
import { insertRow, readRows } from "./engine/execute";
import type { Row } from "./schema/catalogue";

export type GroupCategoryRecord = Row<"groupCategories">;

export interface NewGroupCategory extends Partial<Omit<GroupCategoryRecord, "id">> {
  categoryId: string;
  categoryName: string;
}

export function addGroupCategory(category: NewGroupCategory): Promise<SqlResult> {
  const now = new Date().toISOString();
  // `??` keeps a given 0, so a category can be stored as disabled; `||` on the dates replaces an
  // empty string with the present time as well.
  return insertRow("groupCategories", {
    categoryId: category.categoryId,
    categoryName: category.categoryName,
    categoryDescription: category.categoryDescription ?? "",
    categoryIconUrl: category.categoryIconUrl ?? "",
    isEnabled: category.isEnabled ?? 1,
    createdAt: category.createdAt || now,
    updatedAt: category.updatedAt || now,
  });
}

export function getAllGroupCategories(): Promise<GroupCategoryRecord[]> {
  const reading = readRows<GroupCategoryRecord>("SELECT * FROM groupCategories ORDER BY id");
  return tolerate("Reading the groups' categories", reading, []);
}
