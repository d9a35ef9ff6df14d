/*
 * Puts each sample text through all four emoji checks and compares the names of those that pass,
 * so a row also fixes which checks must refuse the text.
 */
import { expect, test } from "vitest";
import {
  isEmojiAnimated,
  isOnlyOneEmoji,
  moreEmojiOrSpaceRegex,
  oneEmojiOrSpaceRegex,
} from "./emoji";

/**
 * The order of the keys counts: passing names are joined in it, so an expectation reads "only
 * few", never "few only".
 */
const TESTS = {
  only: isOnlyOneEmoji,
  one: oneEmojiOrSpaceRegex,
  few: moreEmojiOrSpaceRegex,
  animated: isEmojiAnimated,
};

test.each([
  ["", "only few"],
  [" ", "only one few"],
  ["😀", "only one few animated"],
  [" 😀 ", "only few animated"],
  ["😀😀😀😀", "animated"],
  ["😀a", ""],
  ["1", ""],
  ["1\uFE0F\u20E3", "only one few"],
  ["❤\uFE0F", "only one few"],
  ["❤\uFE0F ❤\uFE0F", ""],
  ["👍🏽👍🏽", "few"],
  ["👨\u200D👩\u200D👧", "only one few"],
  ["👨\u200D👩\u200D👧\u200D👦", "one few"],
  ["🇬🇧", "only one few"],
  ["\u{1FAE8}", "only one few animated"],
  ["\u{1FAE8}❤\uFE0F", ""],
])("%j is: %s", (text, expected) => {
  const passed = Object.entries(TESTS).filter(([, passes]) => passes(text));
  expect(passed.map(([name]) => name).join(" ")).toBe(expected);
});
