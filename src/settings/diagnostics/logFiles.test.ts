/*
 * Pins down the day read from a log's name and the wording of sizes up to gigabytes.
 */
import { expect, test } from "vitest";
import { dayOf, sizeInWords } from "./logFiles";

test("a log says its day and its size", () => {
  expect(dayOf("DEBUG_LOGS_123456789_20240305.txt")).toBe("March 05, 2024");
  expect([0, 1_048_576, 1_024_000, 1_024_000_000].map(sizeInWords)).toEqual([
    "0.00 KB",
    "1.02 MB",
    "1.00 MB",
    "1.00 GB",
  ]);
});
