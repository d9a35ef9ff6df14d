/*
 * Checks which rows are kept in the page as the list scrolls, opens and changes. The functions get
 * plain numbers and a made-up layout, so no browser is needed to measure anything. Positions count
 * from the oldest row, and `end` is the first row no longer mounted.
 */
import { expect, test } from "vitest";
import { messageFrom } from "@/wire/records/message";
import { carriedOver, mountedAtEnd, mountedWithin } from "./mounted";
import { rowsOf } from "./rows";

const SCREEN = { top: 0, bottom: 800 };
const HEIGHT = 40;

const rowsWith = (ids: readonly number[]) =>
  rowsOf(
    ids
      .map((id) => messageFrom({ created: String(id), type: "text", time: String(id) }))
      .toReversed(),
  );
const range = (from: number, to: number) => Array.from({ length: to - from }, (_, at) => from + at);

// In the second case row 50 begins at 100, so the screen lacks rows above. With 100 spare pixels,
// rows from -100 to 900 are wanted: 45 begins at -100 and 70 at 900. The end moves up from 1300 to
// 940, which adds 360 to `below`.
test.each([
  ["stay while the screen is full", { start: 50, top: -10 }, { start: 50, end: 80, below: 5000 }],
  ["come in good number", { start: 50, top: 100 }, { start: 45, end: 71, below: 5360 }],
  ["are others after a leap", { start: 60, top: 2000 }, { start: 7, end: 33, below: 7280 }],
  ["go on to the end", { start: 60, top: -900 }, { start: 79, end: 100, below: 0 }],
])("mounted rows %s", (_, { start, top }, expected) => {
  const held = { start, end: start + 30, below: 5000 };
  const topOf = (index: number) => top + (index - start) * HEIGHT;
  expect(mountedWithin(SCREEN, 100, held, 100, topOf)).toEqual(expected);
});

test.each([
  ["short ones", 10, 19],
  ["long ones", 400, 4],
])("a chat opens with no more %s than fill the screen", (_, letters, most) => {
  // Ten letters make one line, 38 pixels without the gap: 18 rows give 684 of 700, so a 19th is
  // needed. 400 letters make ten lines, 218 pixels.
  const content = "a".repeat(letters);
  const messages = range(0, 50).map((id) =>
    messageFrom({ id, type: "text", content, time: String(id) }),
  );
  const { start, end } = mountedAtEnd(rowsOf(messages.toReversed()), { width: 390, height: 700 });
  expect(end).toBe(50);
  expect(end - start).toBe(most);
});

test.each([
  ["older ones load", range(-100, 100), { start: 150, end: 180, below: 900 }],
  ["the newest are let go", range(0, 85), { start: 50, end: 80, below: 900 }],
  [
    "some of them are erased",
    range(0, 100).filter((id) => id % 10),
    { start: 45, end: 72, below: 900 },
  ],
  ["all is replaced", range(500, 600), { start: 100, end: 100, below: 0 }],
])("the same rows stay mounted when %s", (_, ids, expected) => {
  const held = { start: 50, end: 80, below: 900 };
  expect(carriedOver(held, rowsWith(range(0, 100)), rowsWith(ids))).toEqual(expected);
});

test("what arrives is mounted with the last row, but not a whole page", () => {
  const held = { start: 80, end: 100, below: 0 };
  const before = rowsWith(range(0, 100));
  expect(carriedOver(held, before, rowsWith(range(0, 102)))).toEqual({ ...held, end: 102 });
  expect(carriedOver(held, before, rowsWith(range(0, 200))).end).toBe(110);
});
