/*
 * Opens one folder twice, so that a token from the first store has to be recognised by a second
 * one that shares only what is on disk. A token kept as a row goes through the same checks of
 * holder and age.
 */
import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import { DAY, HOUR } from "../time";
import { openStore } from ".";

test("a device's token holds for a week, whatever the server does, and doesn't tell the device's id", async () => {
  const folder = await mkdtemp(join(tmpdir(), "yarvo-store-"));
  // Vitest runs these hooks last registered first, so the folder goes only after the second store
  // has closed.
  onTestFinished(() => rm(folder, { recursive: true }));
  const udid = "the id of a phone";
  const first = openStore(folder);
  const token = first.tokens.issueToDevice(udid);
  // As earlier releases kept them.
  const kept = first.tokens.issue({ kind: "user", account: "", udid });
  first.db.run("UPDATE tokens SET kind = 'device'");
  first.close();

  const { tokens, close } = openStore(folder);
  onTestFinished(close);
  onTestFinished(() => void vi.restoreAllMocks());
  const holder = { kind: "device", account: "", udid, state: "good" };
  for (const one of [token, kept]) expect(tokens.find(one)).toMatchObject(holder);
  expect(Buffer.from(token, "base64").toString("latin1")).not.toContain(udid);
  const forged = Buffer.from(token, "base64").map((byte, at) => (at === 20 ? byte ^ 1 : byte));
  expect(tokens.find(Buffer.from(forged).toString("base64"))).toBeNull();
  // The argument is worked out while the spy still passes on the real time. The extra hour puts
  // the clock past `expiresAt`.
  vi.spyOn(Date, "now").mockReturnValue(Date.now() + 7 * DAY + HOUR);
  for (const one of [token, kept]) expect(tokens.find(one)).toBeNull();
});
