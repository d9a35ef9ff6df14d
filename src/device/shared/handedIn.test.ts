/*
 * Checks how long the inbox holds a share and whom it gives it to. `phoneWith` plays the share
 * sheet's storage, and each `start` makes a new inbox over that same storage, as a restarted page
 * would. Fake timers drive both the clock and the expiry.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { createInbox, type WaitingShare } from "./handedIn";

const HOUR_MS = 60 * 60 * 1000;
const [ADA, BEN] = ["111111111", "222222222"];

beforeEach(() => vi.useFakeTimers());
afterEach(() => vi.useRealTimers());

/** A page is gone at each start, and what the share sheet left is not. */
function phoneWith(shared: Partial<WaitingShare> = {}) {
  let kept: WaitingShare | undefined = {
    files: [],
    text: "Hello",
    since: Date.now(),
    isWhole: true,
    ...shared,
  };
  const start = () =>
    createInbox({
      onArrival() {},
      // A copy, so that an owner noted on the inbox's object reaches the storage through
      // `setOwner` alone.
      read: async () => kept && { ...kept },
      async setOwner(owner) {
        if (kept) kept.owner = owner;
      },
      async clear() {
        kept = undefined;
      },
    });
  return { start, isKept: () => kept !== undefined };
}

test("a share is given again until it is forgotten, also after a kill", async () => {
  const { start, isKept } = phoneWith();
  const inbox = start();
  const first = await inbox.onReceivingIntent(ADA);
  expect(first).toMatchObject({ text: "Hello" });
  expect(await inbox.onReceivingIntent(ADA)).toBe(first);

  const restarted = start();
  expect(await restarted.onReceivingIntent(ADA)).toMatchObject({ text: "Hello" });
  restarted.receive([new File(["x"], "dropped.pdf")]);
  // `first` came from the earlier inbox and isn't what this one holds, so the call does nothing
  // and the dropped file stays.
  await restarted.forgetIntent(first);
  expect(await restarted.onReceivingIntent(ADA)).toMatchObject({
    files: [{ name: "dropped.pdf" }],
  });
  await restarted.forgetIntent();
  expect(isKept()).toBe(false);
  expect(await restarted.onReceivingIntent(ADA)).toBeUndefined();
});

test("it waits for somebody to sign in, and reaches no other account", async () => {
  const { start, isKept } = phoneWith();
  expect(await start().onReceivingIntent("")).toBeUndefined();
  expect(await start().onReceivingIntent(ADA)).toBeDefined();
  // The second start stored Ada as the owner, so this one finds another name and clears the share.
  expect(await start().onReceivingIntent(BEN)).toBeUndefined();
  expect(isKept()).toBe(false);
});

test("after an hour it goes by itself, whole or not, though nobody ever signs in", async () => {
  for (const isWhole of [true, false]) {
    const { start, isKept } = phoneWith({ isWhole });
    // Asking loads the share and starts its timer even without an account.
    expect(await start().onReceivingIntent("")).toBeUndefined();
    await vi.advanceTimersByTimeAsync(HOUR_MS - 1);
    expect(isKept()).toBe(true);
    await vi.advanceTimersByTimeAsync(1);
    expect(isKept()).toBe(false);
  }
});
