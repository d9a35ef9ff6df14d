/*
 * Checks which digits `digitsOf` keeps, and in which script.
 */
import { expect, test } from "vitest";
import { digitsOf } from "./NumberBoxes";

// The first text has ten digits, so its 5 is cut.
test.each([
  ["pasted with more around it", "Quon: 123-456 789, call 5", "123456789"],
  ["typed on an Arabic keyboard", "\u0661\u0662\u0663", "123"],
  ["typed on a Persian keyboard", "12\u06f3\u06f4", "1234"],
  ["typed in full width", "\uff10\uff19", "09"],
])("a number %s", (_, text, digits) => {
  expect(digitsOf(text)).toBe(digits);
});
