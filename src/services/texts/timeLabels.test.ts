/*
 * Sets the clock to just after midnight on a Monday and checks how the same moments read in the
 * chat list, on reactions, as last seen and as relative times. All tests share that clock and
 * globalState, so a test that changes either registers its own undo first. Further cases cover
 * elapsed seconds and the order of date parts.
 */
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from "vitest";
import { globalState } from "@/core/globalState";
import { chatListTime, formatReactionDateTime, getLastSeenTimeFormat } from "./timeLabels";
import { datePatternFor } from "./timePatterns";
import { getRelativeTime, getTimeAgo } from "./uncalled";

// A Monday, just after local midnight.
const NOW = new Date("2026-03-16T00:05");
const DAY_MS = 86_400_000;

beforeAll(() => void vi.setSystemTime(NOW));
afterAll(() => void vi.useRealTimers());

test.each([
  ["2026-03-16T00:01", "00:01", "Today 00:01", "12:01 AM", "12:01 AM"],
  ["2026-03-15T23:59", "Yesterday", "Yesterday 23:59", "Yesterday 11:59 PM", "11:59 PM"],
  ["2026-03-14T09:00", "Saturday", "Saturday 09:00", "03/14 9:00 AM", "Yesterday"],
  ["2026-03-10T09:00", "Tuesday", "Tuesday 09:00", "03/10 9:00 AM", "5 days ago"],
  ["2026-03-09T23:00", "09/03/26", "09/03/26 23:00", "03/09 11:00 PM", "6 days ago"],
  ["2025-02-16T00:01", "16/02/25", "16/02/25 00:01", "02/16/25 12:01 AM", "Feb 16, 2025"],
  ["2026-04-16T10:00", "16/04/26", "16/04/26 10:00", "04/16 10:00 AM", "10:00 AM"],
])("%s in the list, on a reaction, as last seen and relative", (moment, ...expected) => {
  const time = String(new Date(moment).getTime());
  // In the order of the expected columns. Relative time counts hours, not calendar days: Saturday
  // 09:00 is 39 full hours back, and 39 / 24 cut to 1 gives Yesterday.
  const labels = [chatListTime, formatReactionDateTime, getLastSeenTimeFormat, getRelativeTime];
  expect(labels.map((label) => label(time))).toEqual(expected);
});

test("yesterday stays yesterday where summer time begins at midnight", () => {
  const zone = process.env.TZ;
  // Registered before anything changes, so a failed assertion can't leave the zone or the 2027
  // clock to later tests.
  onTestFinished(() => {
    if (zone === undefined) delete process.env.TZ;
    else process.env.TZ = zone;
    vi.setSystemTime(NOW);
  });
  process.env.TZ = "Africa/Cairo";
  // The day before has no midnight: it begins at one o'clock.
  vi.setSystemTime(new Date("2027-05-01T12:00"));
  // From 01:00 on 30 April to midnight on 1 May is 23 hours, about 0.96 of a day, which rounding
  // makes 1.
  expect(chatListTime(new Date("2027-04-30T12:00").getTime())).toBe("Yesterday");
  expect(chatListTime(new Date("2027-04-29T12:00").getTime())).toBe("Thursday");
});

test("a friend was last seen today also by a phone whose clock runs a day ahead", () => {
  onTestFinished(() => {
    globalState.timeOffsetInMiliSeconds = 0;
    vi.setSystemTime(NOW);
  });
  vi.setSystemTime(NOW.getTime() + DAY_MS);
  globalState.timeOffsetInMiliSeconds = -DAY_MS;
  expect(getLastSeenTimeFormat(new Date("2026-03-16T00:01").getTime())).toBe("12:01 AM");
});

test.each([
  [59, "just now"],
  [-500, "just now"],
  [61, "1 minute ago"],
  [7200, "2 hours ago"],
  [31 * 86_400, "1 month ago"],
])("%d seconds back is %s", (seconds, expected) => {
  // The Z is cut off because getTimeAgo must read a time without one as UTC.
  const withoutZone = new Date(NOW.getTime() - seconds * 1000).toISOString().slice(0, -1);
  expect(getTimeAgo(withoutZone)).toBe(expected);
});

test.each([
  ["M/d/yy", "MM/DD/yy"],
  ["yyyy. MM. dd.", "yy/MM/DD"],
  ["yyyy-MM-dd", "yy/MM/DD"],
  ["", "DD/MM/yy"],
])("the device's dates %j become %s", (devicePattern, expected) =>
  expect(datePatternFor(devicePattern)).toBe(expected),
);
