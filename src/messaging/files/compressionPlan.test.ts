/*
 * Checks planCompression by value: each case builds a video's facts from megabytes and seconds,
 * and expects either null or the exact side and bitrate.
 */
import { expect, it } from "vitest";
import { MEGABYTE } from "@/core/helpers/files";
import { planCompression } from "./compressionPlan";

it.each([
  ["small", 6, 1920, 1, null],
  ["lean", 12, 1920, 60, null],
  ["lean but large", 20, 1920, 160, { maxSize: 1280, bitrate: 838_861 }],
  ["dense", 12, 640, 30, { maxSize: 640, bitrate: 2_684_355 }],
  ["over its target", 50, 1920, 30, { maxSize: 1280, bitrate: 5_000_000 }],
  ["very large", 200, 3840, 40, { maxSize: 1280, bitrate: 14_000_000 }],
  ["without a duration", 12, 1080, 0, { maxSize: 1080, bitrate: 3_500_000 }],
])("plans a video that is %s", (_, megabytes, height, seconds, plan) => {
  // The width stays 360, so the height is the longer side. For 20 MB in 160 seconds, 1,048,576
  // bit/s times 0.8 gives 838,861.
  const video = { width: 360, height, size: megabytes * MEGABYTE, duration: seconds * 1000 };
  expect(planCompression(video)).toEqual(plan);
});

it("rewrites a small video that not every friend could play, and keeps its picture", () => {
  const video = { width: 1280, height: 720, size: 2 * MEGABYTE, duration: 8000, isHevc: true };
  // 2 MB in 8 seconds is 2,097,152 bit/s; times 1.5 it stays below the cap of 5,000,000.
  expect(planCompression(video)).toEqual({ maxSize: 1280, bitrate: 3_145_728 });
});

it("keeps more of a video in the high profile", () => {
  const video = { width: 1080, height: 1920, size: 50 * MEGABYTE, duration: 30_000 };
  expect(planCompression(video, "high")).toEqual({ maxSize: 1920, bitrate: 8_000_000 });
});
