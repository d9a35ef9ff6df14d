/*
 * Runs the sign-in's decision on fake time, with the look for a backup taking longer than the
 * sign-in waits. The server's settings and that look are mocked, while the decision and the store
 * for offers are the real ones.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { globalState } from "@/core/globalState";
import { backupPrefs } from "@/core/prefs/backupPrefs";
import { installDevice } from "@/device";
import { createMemoryDevice } from "@/device/memory";
import { shouldOfferRestore } from "../restore/sequence";
import { RestoreOfferStore } from "../state/offerStore";
import { stopsForRestore } from "./loginFlow";
import { applyLoginBackupSettings } from "./settings";

vi.mock("../restore/sequence");
vi.mock("./settings");

/**
 * Both reachable and serverEnabled must be true, or the decision ends before it looks for a
 * backup.
 */
const ON = { serverEnabled: true, enabledHere: true, reachable: true };

beforeEach(() => {
  installDevice(createMemoryDevice());
  globalState.currentUser = "111111111";
  vi.useFakeTimers();
  // Vitest calls the returned function after each test.
  return () => vi.useRealTimers();
});

test("an offer that comes too late to stop the sign-in is made over the chats", async () => {
  vi.mocked(shouldOfferRestore).mockReturnValue(
    new Promise((resolve) => setTimeout(resolve, 20_000, true)),
  );
  vi.mocked(applyLoginBackupSettings).mockResolvedValue(ON);
  const isSettled = backupPrefs.isLoginSettled.of("111111111");
  // Not awaited yet: it can't resolve until the fake clock is moved on.
  const gate = stopsForRestore();
  // Reaches the decision's deadline of 15 seconds. The look goes on behind it and resolves with
  // true at 20, after the 5 added below.
  await vi.advanceTimersByTimeAsync(15_000);
  expect(await gate).toBe(false);
  expect(RestoreOfferStore.shouldShowGate()).toBe(false);
  // Until then the server keeps what is for messages that the backup may bring.
  expect(isSettled.get()).toBe(false);
  await vi.advanceTimersByTimeAsync(5000);
  expect(RestoreOfferStore.shouldShowGate()).toBe(true);
  expect(isSettled.get()).toBe(true);

  RestoreOfferStore.noteScreen(true);
  expect(RestoreOfferStore.shouldShowGate()).toBe(false);
  RestoreOfferStore.noteScreen(false);
  // The offer belongs to the account it was made for, so another one in front doesn't see it.
  globalState.currentUser = "222222222";
  expect(RestoreOfferStore.shouldShowGate()).toBe(false);
});
