import { startTestServer } from "@testing/network/server";
import { expect, onTestFinished, test, vi } from "vitest";

test("the database leaves the last of the disk to deletions, which make room in it again", async () => {
  const { store, stop } = await startTestServer();
  onTestFinished(stop);
  const limit = vi.spyOn(store.db, "limitGrowth");
  vi.spyOn(store, "bytesFree").mockReturnValue(65 * 1024 ** 2);
  const told = limit.mock.calls.length;
  await expect.poll(() => limit.mock.calls.length).toBeGreaterThan(told);

  const row = { kind: "user", account: "", udid: "x".repeat(400_000), expiresAt: 1 };
  const keep = (digest: string) => store.db.put("tokens", { ...row, digest });
  expect(() => ["1", "2", "3"].forEach(keep)).toThrow("full");
  store.sweep();
  keep("3");
});
