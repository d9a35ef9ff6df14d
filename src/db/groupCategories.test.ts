/*
 * Tests, against the database, the defaults of a stored category and the counting of interest in
 * categories.
 */
import { withFreshDatabase } from "@testing/database";
import { expect, test } from "vitest";
import { dbService as db } from "@/db";

withFreshDatabase();

test("a category is enabled unless it says otherwise", async () => {
  await db.addGroupCategory({ categoryId: "a", categoryName: "Art" });
  await db.addGroupCategory({ categoryId: "b", categoryName: "Books", isEnabled: 0 });
  expect(await db.getAllGroupCategories()).toMatchObject([{ isEnabled: 1 }, { isEnabled: 0 }]);
});

test("interest adds up, also when the first two counts overlap", async () => {
  // Nobody waits for the first count of b before adding to it: the default step of 1 and then 4
  // must make 5. A step of 0 still leaves a row.
  await Promise.all([
    db.updateOrInsertCategoryInterest({ categoryId: "a", incrementBy: 0 }),
    db.updateOrInsertCategoryInterest({ categoryId: "b" }),
    db.updateOrInsertCategoryInterest({ categoryId: "b", incrementBy: 4 }),
  ]);
  expect(await db.getAllCategoryInterests()).toMatchObject([
    { categoryId: "b", count: 5 },
    { categoryId: "a", count: 0 },
  ]);
});
