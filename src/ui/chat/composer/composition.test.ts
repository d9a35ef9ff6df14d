/*
 * Runs the pure steps of the message field on small tables, without any UI. A composition is built
 * from pieces, changed by typing or picking a member, and then compared as the text that would be
 * sent. Mentions show up there as user numbers, so a mix-up between two members of one name
 * becomes visible.
 */
import { expect, test } from "vitest";
import {
  type Composition,
  compositionFrom,
  compositionOf,
  hasText,
  isAtTyped,
  NOTHING_WRITTEN,
  outgoingText,
  withMention,
  withText,
  withUnsent,
} from "./composition";

/**
 * The names are chosen to collide: two are equal, one begins another, and one is made of signs
 * that a regular expression or a replacement string would interpret.
 */
const ANN = { userName: "Ann", userNumber: "111111111" };
const OTHER_ANN = { userName: "Ann", userNumber: "222222222" };
const ANNABEL = { userName: "Annabel", userNumber: "333333333" };
const ODD = { userName: "$& (.*)", userNumber: "444444444" };

/** The field after a key press; "|" is the caret. */
function typed(written: Composition, field: string): Composition {
  return withText(written, field.replace("|", ""), field.indexOf("|"));
}

test.each([
  ["  word \n", "word"],
  ["a\uFFFC", "a"],
  ["👨\u200D👩\u200D👧", "👨\u200D👩\u200D👧"],
  ["\u200B", null],
  ["\u200B\u200B \u200D", null],
  ["\uFFFC \uFFFC", null],
  ["\u00A0\n", null],
])("%j is sent as %j", (text, sent) => {
  const written = withText(NOTHING_WRITTEN, text);
  expect(hasText(written) ? outgoingText(written) : null).toBe(sent);
});

// Take the namesake picked later: "@" typed in front moves the first mention from 0 to 1, and "Ann
// " completes it and moves that mention on to 5. The array now holds positions 5 and 0, so
// encoding has to go by position and not by order of picking.
test.each([
  {
    name: "a name that begins another",
    written: withMention(typed(compositionOf([ANNABEL]), "@Annabel @|"), ANN, 10),
    sent: "@{333333333} @{111111111}",
  },
  {
    name: "a namesake picked later, further in front",
    written: withMention(typed(compositionOf([ANN]), "@|@Ann"), OTHER_ANN, 1),
    sent: "@{222222222} @{111111111}",
  },
  {
    name: "the first of two namesakes deleted",
    written: typed(compositionOf([ANN, " ", OTHER_ANN]), "|@Ann"),
    sent: "@{222222222}",
  },
  {
    name: "an address in front",
    written: typed(compositionOf([ANN]), "me@Ann.org |@Ann"),
    sent: "me@Ann.org @{111111111}",
  },
  {
    name: "an earlier word that the keyboard corrects",
    written: typed(compositionOf(["teh ", ANN, " is"]), "the @Ann is|"),
    sent: "the @{111111111} is",
  },
  { name: "a name cut short", written: typed(compositionOf([ANN]), "@An|"), sent: "@An" },
  { name: "a digit behind it", written: compositionOf([ANN, "2"]), sent: "@{111111111}2" },
  { name: "pattern signs", written: compositionOf(["Hi ", ODD, "!"]), sent: "Hi @{444444444}!" },
  {
    name: "a text that came back unsent",
    written: withUnsent(compositionOf([ANN]), compositionOf([OTHER_ANN])),
    sent: "@{222222222}\n@{111111111}",
  },
])("mentions are sent by number: $name", ({ written, sent }) => {
  expect(outgoingText(written)).toBe(sent);
  // Positions must survive the trip through JSON, or a restored draft would encode the wrong
  // stretch of text.
  expect(outgoingText(compositionFrom(JSON.stringify(written)))).toBe(sent);
});

test.each([
  ["Hi ", "Hi @|", true],
  ["Hi Ann", "Hi @|", true],
  ["Hi @A", "Hi @|", false],
])("from %j to %j the members are offered: %j", (before, field, isOffered) => {
  const text = field.replace("|", "");
  // In the last row the text got shorter and "@" already stood at index 3, so it was uncovered by
  // deleting, not typed.
  expect(isAtTyped(compositionOf([before]), text, field.indexOf("|"))).toBe(isOffered);
});

test("a damaged draft gives what can be read of it", () => {
  expect(compositionFrom("{")).toEqual(NOTHING_WRITTEN);
  // Each field falls back on its own: the bad entry empties the list of mentions, while "Hi"
  // stays.
  expect(compositionFrom('{"value":"Hi","mentionsArray":[7]}')).toEqual(compositionOf(["Hi"]));
});
