/*
 * Tests watchClock on a connected phone by stepping its interval by hand and faking a jump of the
 * clock.
 */
import { openMessenger, openServer } from "@testing/phones/messenger";
import { afterEach, expect, test, vi } from "vitest";

const HOUR_MS = 3_600_000;
const LOOK_MS = 10_000;

afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

async function watching() {
  const ada = await openMessenger(await openServer(), "Ada", {
    load: () => import("./watchClock"),
  });
  const asked = vi.spyOn(ada.apiService, "getNewMaintenanceStatus");
  // Only the interval is faked, so requests and polling still run in real time.
  vi.useFakeTimers({ toFake: ["setInterval"] });
  ada.watchClock();
  return { ada, asked };
}

/** As if the clock had been an hour slow until now. */
function setClockAhead() {
  // Bound before the spy is set, or the replacement would call itself.
  const sinceStart = performance.now.bind(performance);
  return vi.spyOn(performance, "now").mockImplementation(() => sinceStart() - HOUR_MS);
}

test("a clock that is put right while the phone is connected dates nothing wrong", async () => {
  const { ada, asked } = await watching();
  vi.advanceTimersByTime(60_000);
  expect(asked).not.toHaveBeenCalled();

  // And so the server's time was an hour more.
  ada.globalState.timeOffsetInMiliSeconds = HOUR_MS;
  setClockAhead();
  vi.advanceTimersByTime(LOOK_MS);
  await expect.poll(() => ada.globalState.timeOffsetInMiliSeconds).toBeLessThan(60_000);
});

test("where no answer comes in time it asks ever more seldom, until the clock is set again", async () => {
  const { asked } = await watching();
  asked.mockReturnValue(new Promise(() => {}));
  const ahead = setClockAhead();
  // These are 360 looks. Skipping 1, 3, 7, 15, 31 and then 60 looks each time, it asks at looks 1,
  // 3, 7, 15, 31, 63, 124, 185, 246 and 307, ten times in all.
  vi.advanceTimersByTime(HOUR_MS);
  expect(asked.mock.calls.length).toBeGreaterThan(5);
  expect(asked.mock.calls.length).toBeLessThan(15);

  ahead.mockRestore();
  // One look without doubt resets the skipping, so the next jump is asked about at the very next
  // look.
  vi.advanceTimersByTime(LOOK_MS);
  asked.mockClear();
  setClockAhead();
  vi.advanceTimersByTime(LOOK_MS);
  expect(asked).toHaveBeenCalledOnce();
});
