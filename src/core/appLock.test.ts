/*
 * Holds a waiter for the chats behind each page that `isHeldUp` knows, and lets it go only once
 * that page has gone too.
 */
import { expect, test } from "vitest";
import { setPinLockShown, whenChatsMayShow } from "./appLock";
import { globalState } from "./globalState";

test.each([
  { page: "the update screen", field: "currentStoreVersion", value: 1e6 },
  { page: "the change of keys", field: "showedDoNotCloseModal", value: true },
] as const)("what waits for an unlock doesn't follow $page, which needs no PIN", async (given) => {
  const before = globalState[given.field];
  let mayShow = false;
  setPinLockShown(true);
  const shown = whenChatsMayShow().then(() => {
    mayShow = true;
  });
  Object.assign(globalState, { [given.field]: given.value });
  setPinLockShown(false);
  await Promise.resolve();
  expect(mayShow).toBe(false);

  // Assigning the field announces nothing, and neither does an unchanged cover flag, so the lock
  // rises and falls again to make the waiter look.
  setPinLockShown(true);
  Object.assign(globalState, { [given.field]: before });
  setPinLockShown(false);
  await shown;
});
