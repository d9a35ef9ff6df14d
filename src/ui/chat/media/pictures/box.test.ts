/*
 * Checks the box worked out from a message's stated, measured or unusable picture size.
 */
import { expect, test } from "vitest";
import { messageFrom } from "@/wire/records/message";
import { boxOf } from "./box";

// For 600 × 800, the width is 300 × 600 / 800 = 225; the height, 260 × 800 / 600 ≈ 347, is cut to
// 300.
test.each([
  [{ width: 4000, height: 3000 }, 260, 195],
  [{ width: 600, height: 800 }, 225, 300],
  [{ width: "16", height: "16" }, 260, 260],
  [{ width: 9000, height: 900 }, 260, 120],
  [{ width: 100, height: 4000 }, 200, 300],
  [{ smallWidth: 225, smallHeight: 300 }, 225, 300],
  [{ width: -5, height: "tall" }, 260, 260],
  [{}, 260, 260],
])("a picture of %o holds %i × %i", (imageMetaData, width, height) => {
  expect(boxOf(messageFrom({ imageMetaData }))).toEqual({ width, height });
});
