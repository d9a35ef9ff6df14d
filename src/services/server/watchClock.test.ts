import { openMessenger, openServer } from "@testing/phones/messenger";
import { afterEach, expect, test, vi } from "vitest";

const HOUR_MS = 3_600_000;

afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

test("a clock that is put right while the phone is connected dates nothing wrong", async () => {
  const ada = await openMessenger(await openServer(), "Ada", {
    load: () => import("./watchClock"),
  });
  const asked = vi.spyOn(ada.apiService, "getNewMaintenanceStatus");
  vi.useFakeTimers({ toFake: ["setInterval"] });
  ada.watchClock();
  vi.advanceTimersByTime(60_000);
  expect(asked).not.toHaveBeenCalled();

  // The clock was an hour slow until now, and so the server's time was an hour more.
  ada.globalState.timeOffsetInMiliSeconds = HOUR_MS;
  const sinceStart = performance.now.bind(performance);
  vi.spyOn(performance, "now").mockImplementation(() => sinceStart() - HOUR_MS);
  vi.advanceTimersByTime(10_000);
  await expect.poll(() => ada.globalState.timeOffsetInMiliSeconds).toBeLessThan(60_000);
});
