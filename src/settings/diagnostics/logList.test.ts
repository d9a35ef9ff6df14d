/*
 * Checks the account's own logs, as listed, dated and sized, and the titles given to logs of the
 * phone's side.
 */
import { expect, test } from "vitest";
import { currentUserNumber } from "@/core/account";
import { logPrefix } from "@/core/debugLog";
import { device } from "@/device";
import { titleOf } from "./deviceLogNames";
import { dayOf, fetchLogFiles, sizeInWords } from "./logList";

test("today's log, which can't be deleted, stands first", async () => {
  // Written oldest first, so the expected order is the reverse.
  const days = ["20240229", "20240301"].map((day) => `${logPrefix(currentUserNumber())}${day}.txt`);
  for (const name of days) {
    await device.files.write(`${device.files.folders.documents}/${name}`, "a line");
  }
  expect((await fetchLogFiles()).map(({ name }) => name)).toEqual(days.toReversed());
});

test("a log says its day and its size", () => {
  expect(dayOf("DEBUG_LOGS_123456789_20240305.txt")).toBe("March 05, 2024");
  // 1,048,576 bytes are 1,024 kilobytes, and those divided by 1,000 make 1.02 MB. 1,024,000 bytes
  // are exactly 1,000 kilobytes, where megabytes begin.
  expect([0, 1_048_576, 1_024_000, 1_024_000_000].map(sizeInWords)).toEqual([
    "0.00 KB",
    "1.02 MB",
    "1.00 MB",
    "1.00 GB",
  ]);
});

// The dates are built in local time, as titleOf reads them, so the titles hold in every time zone.
// The 22nd tries another ordinal, and its hour 0 must read as 12 am.
test.each([
  ["A_B_NATIVE_X", "X Native DB logs"],
  ["A_NATIVE_DATABASE", "Yarvo Native Database Logs"],
  ["YARVO_DATABASE", "Yarvo Database Logs"],
  [`YARVO_STARTUP_${new Date(2024, 2, 5, 15, 4, 5).getTime()}`, "March 5th 2024 3:04:05 pm"],
  [`YARVO_STARTUP_${new Date(2024, 2, 22, 0, 4, 5).getTime()}`, "March 22nd 2024 12:04:05 am"],
  ["odd.txt", "odd.txt"],
])("the phone's log %s is called %s", (name, title) => {
  expect(titleOf(name)).toBe(title);
});
