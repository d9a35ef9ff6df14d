import { tolerate } from "@/core/debugLog";
import type { SqlResult } from "@/device";
import { findRow, insertRow, readRows, write } from "./engine/execute";
import type { Row } from "./schema/catalogue";

export type GroupCategoryRecord = Row<"groupCategories">;
export type CategoryInterestRecord = Row<"groupCategoryInterest">;

export interface NewGroupCategory extends Partial<Omit<GroupCategoryRecord, "id">> {
  categoryId: string;
  categoryName: string;
}

export function addGroupCategory(category: NewGroupCategory): Promise<SqlResult> {
  const now = new Date().toISOString();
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

export function getCategoryById(categoryId: string): Promise<GroupCategoryRecord | null> {
  return findRow("groupCategories", { categoryId });
}

export function updateOrInsertCategoryInterest(interest: {
  categoryId: string;
  incrementBy?: number | null;
}): Promise<SqlResult> {
  const now = new Date().toISOString();
  return write(
    `INSERT INTO groupCategoryInterest (categoryId, count, createdAt, updatedAt) VALUES (?, ?, ?, ?)
     ON CONFLICT DO UPDATE SET count = count + excluded.count, updatedAt = excluded.updatedAt`,
    [interest.categoryId, interest.incrementBy ?? 1, now, now],
  );
}

export function getAllCategoryInterests(): Promise<CategoryInterestRecord[]> {
  const sql = "SELECT * FROM groupCategoryInterest ORDER BY count DESC, updatedAt DESC";
  return tolerate("Reading the interests", readRows<CategoryInterestRecord>(sql), []);
}
