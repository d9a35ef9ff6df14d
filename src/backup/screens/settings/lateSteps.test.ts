/*
 * Runs the late steps on fake timers and an in-memory device, so that the test itself decides when
 * time passes and when the app is left.
 */
import { afterEach, expect, test, vi } from "vitest";
import { installDevice } from "@/device";
import { createMemoryDevice } from "@/device/memory";
import { createLateSteps } from "./lateSteps";

afterEach(() => vi.useRealTimers());

test("the last of quick changes is sent after a moment, or as the app is left, and only once", async () => {
  vi.useFakeTimers();
  const phone = createMemoryDevice();
  installDevice(phone);
  const sent: string[] = [];
  const steps = createLateSteps();
  const plan = (field: string, value: string) =>
    steps.plan(field, async () => void sent.push(value));
  plan("media", "on");
  plan("media", "off");
  plan("schedule", "daily");
  // Past the 800 ms delay. The second media change called off the first, so three plans send two
  // values.
  vi.advanceTimersByTime(1000);
  expect(sent).toEqual(["off", "daily"]);

  plan("media", "on");
  phone.setAppState("background");
  expect(sent).toEqual(["off", "daily", "on"]);
  phone.setAppState("active");
  phone.setAppState("background");
  // Sending took away both the timer and the listener, so neither a second leaving nor more time
  // sends it again.
  vi.advanceTimersByTime(1000);
  expect(sent).toHaveLength(3);
});
