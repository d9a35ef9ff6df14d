/*
 * Runs soleMove from one list of four keys to a changed one, then feeds each move it finds to
 * placeBefore, which must lead the other rows back to their old indexes.
 */
import { expect, test } from "vitest";
import { placeBefore, soleMove } from "./soleMove";

const ABCD = ["a", "b", "c", "d"];

test.each([
  ["one rises to the top", ["c", "a", "b", "d"], { from: 2, to: 0 }],
  ["one sinks to the end", ["a", "c", "d", "b"], { from: 1, to: 3 }],
  ["one comes", ["a", "b", "new", "c", "d"], { from: -1, to: 2 }],
  ["one comes at the end", ["a", "b", "c", "d", "new"], { from: -1, to: 4 }],
  ["one goes", ["a", "c", "d"], { from: 1, to: -1 }],
  ["the last goes", ["a", "b", "c"], { from: 3, to: -1 }],
  ["nothing moves", ABCD, undefined],
  ["two come", ["x", "y", ...ABCD], undefined],
  ["all change", ["w", "x", "y", "z"], undefined],
])("where %s, the others know where they stood", (_, now, move) => {
  const found = soleMove(ABCD, now);
  expect(found).toEqual(move);
  if (!found) return;
  // When c rises to the top, d stands at 3: the row put in at 0 takes it to 2, and the one gone
  // from 2 brings it back to 3.
  const others = now.flatMap((key, index) =>
    index === found.to ? [] : [[key, placeBefore(index, found)]],
  );
  expect(others).toEqual(
    ABCD.flatMap((key, index) => (index === found.from ? [] : [[key, index]])),
  );
});
