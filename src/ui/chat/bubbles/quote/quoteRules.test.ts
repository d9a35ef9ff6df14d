import { startWorkMeter } from "@testing/stopwatch";
import { expect, test } from "vitest";
import { inLines } from "./quoteRules";

test("a quote has no empty lines, and is there at once however many blanks its text has", () => {
  expect(inLines("\n One \n\n\t two\nthree ", 3)).toBe("\nOne\ntwo\nthree ");
  expect(inLines("One \n\n two", 1)).toBe("One two");
  const blanks = `One${" ".repeat(150_000)}two`;
  const seconds = startWorkMeter();
  expect(inLines(blanks, 3)).toBe(blanks);
  // A search that begins anew at each blank takes several seconds.
  expect(seconds()).toBeLessThan(1);
});
