/*
 * Checks that a start waits for a tapped notification only if it leads into a chat of the current
 * account, and that the wait ends once no such chat can come up. The first test asks
 * `noteStartingTap` twice on a phone of its own; the second follows the promise that
 * `showTappedChatFirst` hands to the splash.
 */
import { loadPhone } from "@testing/phones/phone";
import { expect, onTestFinished, test, vi } from "vitest";
import { setConcealing } from "@/core/appLock";
import { globalState } from "@/core/globalState";
import type { RouteName } from "@/core/screens";
import { createMemoryDevice } from "@/device/memory";
import { rootStack } from "@/ui/shell/navigation/navigator";
import { holdSplash } from "../firstScreen";
import { showTappedChatFirst } from "./tappedFirst";

// Nothing is drawn here. The mock merely records the promise it is given, which the second test
// takes from `lastCall`.
vi.mock("../firstScreen", () => ({ holdSplash: vi.fn(async () => {}) }));
vi.mock("@/ui/kit/motion", () => ({ endAnimations() {} }));

/**
 * `tappedFirst` remembers its first look for the whole run, so each row needs modules that are
 * loaded afresh.
 */
const loadStart = async () => ({
  ...(await import("@/core/globalState")),
  ...(await import("@/core/state/chatInFront")),
  ...(await import("./tappedFirst")),
});

const CHAT = { to: "200000001", chatId: "chat_room_200000001_200000003", pushToken: "CHAT_1" };

test.each<[string, unknown, boolean]>([
  ["a chat", CHAT, true],
  ["a missed call in a chat without a token", { ...CHAT, pushToken: "" }, false],
  ["another account", { ...CHAT, to: "200000002" }, false],
  ["nothing", undefined, false],
])("a start waits for what a tapped notification leads to: %s", async (_, tapped, isAwaited) => {
  const device = createMemoryDevice();
  vi.spyOn(device.notifications, "peekTapped").mockResolvedValue(tapped);
  const start = await loadPhone(device, loadStart);
  start.globalState.currentUser = "200000001";
  expect(await start.noteStartingTap()).toBe(isAwaited);
  // It is asked again once the engines are there, and the chat may have opened by then.
  start.isTapFollowed.set(true);
  expect([await start.noteStartingTap(), start.isTapFollowed.get()]).toEqual([isAwaited, true]);
});

test.each<[string, () => void, RouteName]>([
  ["in an empty app that a decoy has opened", () => setConcealing(true, "decoy"), "messages"],
  ["after a sign-out", () => (globalState.currentUser = ""), "initSelectionPage"],
])("nobody waits for the tapped chat %s", async (_, begin, name) => {
  vi.useFakeTimers();
  vi.stubGlobal("document", {});
  onTestFinished(() => {
    vi.useRealTimers();
    vi.unstubAllGlobals();
  });
  rootStack.set([{ id: 0, name: "intializing", params: undefined }]);
  showTappedChatFirst();
  const isShown = vi.fn();
  void vi.mocked(holdSplash).mock.lastCall?.[0].then(isShown);
  begin();
  rootStack.set([{ id: 1, name, params: undefined }]);
  // Advancing by 0 ms lets pending promise callbacks run while the clock stands still, so a longer
  // timeout can't be what ended the wait.
  await vi.advanceTimersByTimeAsync(0);
  expect(isShown).toHaveBeenCalled();
  // The flag is shared by the rows and would carry over into the next one.
  setConcealing(false);
});
