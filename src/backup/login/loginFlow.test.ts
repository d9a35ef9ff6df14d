import { beforeEach, expect, test, vi } from "vitest";
import { globalState } from "@/core/globalState";
import { installDevice } from "@/device";
import { createMemoryDevice } from "@/device/memory";
import { shouldOfferRestore } from "../restore/sequence";
import { RestoreOfferStore } from "../state/offerStore";
import { shouldGateForRestore } from "./loginFlow";

vi.mock("../restore/sequence");

const ON = { serverEnabled: true, enabledHere: true, reachable: true };

beforeEach(() => {
  installDevice(createMemoryDevice());
  globalState.currentUser = "111111111";
  vi.useFakeTimers();
  return () => vi.useRealTimers();
});

test("an offer that comes too late to stop the sign-in is made over the chats", async () => {
  vi.mocked(shouldOfferRestore).mockReturnValue(
    new Promise((resolve) => setTimeout(resolve, 20_000, true)),
  );
  const gate = shouldGateForRestore(ON);
  await vi.advanceTimersByTimeAsync(15_000);
  expect(await gate).toBe(false);
  expect(RestoreOfferStore.shouldShowGate()).toBe(false);
  await vi.advanceTimersByTimeAsync(5000);
  expect(RestoreOfferStore.shouldShowGate()).toBe(true);

  RestoreOfferStore.noteScreen(true);
  expect(RestoreOfferStore.shouldShowGate()).toBe(false);
  RestoreOfferStore.noteScreen(false);
  globalState.currentUser = "222222222";
  expect(RestoreOfferStore.shouldShowGate()).toBe(false);
});
