import { phone, withFreshDatabase } from "@testing/database";
import { expect, test, vi } from "vitest";
import { delay } from "@/core/async/deadline";
import { prefs } from "@/core/prefs";
import { deleteDatabase } from "@/db/engine/lifecycle";
import { DatabaseOpenError } from "@/device/errors";
import { openDatabase } from "./openDatabase";

vi.mock("@/core/async/deadline", async (original) => ({
  ...(await original<typeof import("@/core/async/deadline")>()),
  delay: vi.fn(async () => {}),
}));

withFreshDatabase();

test("a newcomer signs up while the engine is fetched, however long that takes; anybody else is told", async () => {
  await deleteDatabase();
  await phone.credentials.deleteAllInternetCredentials();
  prefs.currentUser.remove();
  const notFetched = new DatabaseOpenError("not-fetched", "No line");
  const size = vi.spyOn(phone.database, "size").mockRejectedValue(notFetched);
  vi.mocked(delay).mockImplementation(async () => {
    if (size.mock.calls.length > 200) size.mockRestore();
  });
  await openDatabase();
  expect(await phone.database.size("Yarvo.sqlite")).toBeGreaterThan(0);

  await deleteDatabase();
  vi.spyOn(phone.database, "size").mockRejectedValue(notFetched);
  await expect(openDatabase()).rejects.toThrow("No line");
});
