/*
 * Checks the counted background timer against a fake clock, and how the fields of a media session
 * are split between settings and credentials.
 */
import { afterEach, expect, test, vi } from "vitest";
import { device } from "@/device";
import { setMediaSession, startBackgroundTask, stopBackgroundTask } from "./transfers";

afterEach(() => vi.useRealTimers());

test("the background timer runs until three seconds after the last transfer", () => {
  vi.useFakeTimers();
  const tick = vi.fn();
  // Forgets the ticks of the first `ms`, then watches for one whole period of the timer, 100 ms.
  const isTickingAfter = (ms: number) => {
    vi.advanceTimersByTime(ms);
    tick.mockClear();
    vi.advanceTimersByTime(100);
    return tick.mock.calls.length > 0;
  };
  startBackgroundTask(tick);
  startBackgroundTask();
  // Two starts less one stop leave one transfer counted, so no stop is scheduled.
  stopBackgroundTask();
  expect(isTickingAfter(5000)).toBe(true);
  stopBackgroundTask();
  expect(isTickingAfter(1000)).toBe(true);
  // Only 1100 of the 3000 ms have passed, so this start cancels the pending stop.
  startBackgroundTask(tick);
  expect(isTickingAfter(5000)).toBe(true);
  stopBackgroundTask();
  expect(isTickingAfter(3000)).toBe(false);
});

test("a media session's secrets stay out of the settings, and absent fields keep their values", async () => {
  await setMediaSession({ secretAccessKey: "hush", bucketName: "files", expiration: 1 });
  await setMediaSession({ expiration: 2, secretAccessKey: "" });
  const settings = device.settings.getMultipleSettings([]);
  expect(settings).toMatchObject({ bucketName: "files", bucketExpiry: "2" });
  expect(Object.values(settings)).not.toContain("hush");
  expect(device.credentials.getEncryptedTokenSync("bucketSecretKey")).toBe("hush");
});
