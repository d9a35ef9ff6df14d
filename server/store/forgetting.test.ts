/*
 * Seeds 1500 device tokens whose expiries run from 1 to 1500, then sweeps until nothing is left to
 * do, to show that the first sweep takes only a bounded part and that a freshly issued user token
 * survives them all.
 */
import { startTestServer } from "@testing/network/server";
import { expect, onTestFinished, test } from "vitest";
import { FORGOTTEN_AT_ONCE } from "./forgetting";

test("what has run out together goes a little at a time, and nothing else", async () => {
  const { store, stop } = await startTestServer();
  onTestFinished(stop);
  const { db, tokens, transaction } = store;
  const good = tokens.issue({ kind: "user", account: "", udid: "good" });
  const rows = 3 * FORGOTTEN_AT_ONCE;
  transaction(() => {
    for (let at = 1; at <= rows; at++) {
      const token = { digest: String(at), kind: "device", account: "", udid: String(at) };
      db.put("tokens", { ...token, expiresAt: at });
    }
  });
  const isLeft = (at: number) => db.has("SELECT 1 FROM tokens WHERE digest = ?", String(at));
  expect(store.sweep()).toBe(true);
  // The row at offset 499 expires at 500, so the first sweep removes 1 to 500 and stops before
  // 501.
  expect([isLeft(FORGOTTEN_AT_ONCE), isLeft(FORGOTTEN_AT_ONCE + 1)]).toEqual([false, true]);
  while (store.sweep());
  expect(isLeft(rows)).toBe(false);
  expect(tokens.find(good)).not.toBeNull();
});
