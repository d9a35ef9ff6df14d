/*
 * Checks when the function that bringList hands to holdEngines lets the engines go: at once, after
 * the typing, or as soon as the start is hurried.
 */
import { expect, test, vi } from "vitest";
import { setPinLockShown } from "@/core/appLock";
import { delay } from "@/core/async/deadline";
import { corvelService } from "@/core/corvel";
import { beginStart, hurryStart } from "@/core/state/startedUp";
import { noteActivity } from "@/core/time/idle";
import { holdEngines } from "../loadEngines";
import { bringList } from "./listFirst";

vi.mock("../loadEngines", () => ({ holdEngines: vi.fn() }));
vi.mock("../firstScreen", () => ({ async firstScreenShown() {} }));
vi.mock("@/db/conversations/chatList", () => ({ getFirstConversations: async () => [] }));
vi.mock("@/ui/shell/navigation/navigator", () => ({ rootStack: { get: () => [] } }));
vi.mock("@/ui/shell/tables", () => ({ tables: { routes: {} } }));

test("the engines wait while a PIN is typed that opens the list without them", async () => {
  setPinLockShown(true);
  beginStart();
  await bringList("lock");
  const hold = vi.mocked(holdEngines).mock.lastCall?.[0];
  // Each call runs the held function afresh, so it goes by the activity and the PIN settings of
  // that moment. No answer within 20 ms counts as held.
  const areHeld = () => Promise.race([hold?.().then(() => false), delay(20).then(() => true)]);

  expect(await areHeld()).toBe(false);

  // Only now somebody begins.
  noteActivity();
  expect(await areHeld()).toBe(true);
  corvelService.merge({ isReversePinEnabled: true });
  expect(await areHeld()).toBe(false);
  corvelService.merge({ isReversePinEnabled: false });

  // With the concealing PIN off again, the typing would hold the engines; the hurried start wins
  // the race against it.
  void hurryStart();
  expect(await areHeld()).toBe(false);
});
