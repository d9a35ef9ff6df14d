/*
 * Checks that a lock is copied while no call is there and left alone once one waits, using a
 * `cloneNode` whose error reveals the copying.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { callState } from "@/core/state/calls";

const CALL = {
  otherUser: { userNumber: "222222222", userName: "Ben", imageUrl: "" },
  isAudioCall: true,
  friendId: "222222222",
  isReceivingCall: true,
  id: "1",
} as const;

test("the next start doesn't say that a call waits, because one did at the last lock", async () => {
  vi.stubGlobal("document", { querySelectorAll: () => [] });
  onTestFinished(() => {
    vi.unstubAllGlobals();
    callState.set({ isIncomingCallData: null });
  });
  // Imported here because the module reads `document.querySelectorAll` while it loads, so the stub
  // has to stand first.
  const { keepLookOf } = await import("./keepLook");
  const cloneNode = vi.fn(() => {
    throw new Error("The lock is being copied");
  });
  const screen = { closest: () => ({ cloneNode, querySelectorAll: () => [] }) };
  const keep = () => keepLookOf(screen as unknown as HTMLElement, 4);
  expect(keep).toThrow("copied");
  callState.set({ isIncomingCallData: CALL });
  expect(keep).not.toThrow();
});
