/*
 * Pins down how the small helpers treat awkward input: invisible characters, mixed writing
 * directions, damaged JSON, partial numbers and links inside sentences. Most cases are tables of
 * an input and its exact result. The support and marketing numbers live in shared state, which one
 * test overwrites, so the order of the tests matters to whatever reads those lists.
 */
import { expect, test } from "vitest";
import { EMsgTypes } from "@/wire/enums";
import { messageFrom } from "@/wire/records/message";
import { globalState } from "../globalState";
import { prefService } from "../prefs";
import { supportTeam } from "../state/supportTeam";
import {
  asyncLoop,
  convertStringToMax,
  getMimeType,
  isBlackColor,
  isColorLightOrDark,
  safeJSONParse,
} from "../uncalled";
import { getMessageSpacing, isLastInStack } from "./bubbles";
import { isMediaMissingFromBackup, parseImageVideoContent, smartParse, wordsOf } from "./content";
import { parseTwiceStringifiedData } from "./json";
import { isSpecialNumber, isYarvoSupportTeam } from "./people";
import { generateRandomString } from "./random";
import { loadBip39Words } from "./recoveryWords";
import { format, keepNumbers, trim, trimName } from "./text";

// A zero-width space goes even from the middle of a word, while joiners go only at the ends:
// inside, they hold a family emoji together or shape Persian letters.
test.each([
  [" \u200D\u200B\uFFFC \u200C\n", ""],
  [" a\u200Bb ", "ab"],
  ["\u200Cمی\u200Cروم\u200C ", "می\u200Cروم"],
  ["👩\u200D👩\u200D👧", "👩\u200D👩\u200D👧"],
  ["\u200E\u3164 \u2800\u00AD", ""],
])("trimming %j leaves %j", (text, trimmed) => {
  expect(trim(text)).toBe(trimmed);
});

test("a name can't turn round the sentence in which it stands, nor break its line", () => {
  expect(trimName("\u202Egnp.\u2066exe\n\t\u0007עברית ")).toBe("gnp.exe עברית");
});

test("a name keeps every accent that a language has, and builds no tower of them", () => {
  for (const name of ["Nguyễn", "ခြိုံ့", "บี๋", "❤️‍🔥👩🏽‍🚀"]) expect(trimName(name)).toBe(name);
  // Eight code units with A and b at the ends leave at most six of the 98 accents.
  expect(trimName(`A${"\u0301".repeat(98)}b`)).toHaveLength(8);
});

test("values fill their placeholders literally and once; a missing one stays visible", () => {
  // "$&" would insert the matched placeholder if the value were used as a replacement pattern, and
  // the "{1}" inside the first value must not be filled in a second pass. The 0 shows that falsy
  // values are printed too.
  expect(format("{1} of {0}, {1} {2}", "$& {1}", 0)).toBe("0 of $& {1}, 0 {2}");
});

// U+2066 and U+2069 isolate a number as left-to-right, so that its groups keep their order in
// Arabic text. The full stop stays outside, separate short numbers aren't joined, and English text
// is left as it is.
test.each([
  ["رقمي 482 905 317.", "رقمي \u2066482 905 317\u2069."],
  ["اتصل بي: +966 50 123 4567", "اتصل بي: \u2066+966 50 123 4567\u2069"],
  ["من 5 - 7 أو 10 12 15", "من 5 - 7 أو 10 12 15"],
  ["My number: 482 905 317", "My number: 482 905 317"],
])("in %j only the groups of one number are held together", (text, shown) => {
  expect(keepNumbers(text)).toBe(shown);
});

// The limit counts characters as a reader sees them: the flag is two code points and the Hindi
// syllable a consonant with its vowel sign, yet each counts as one.
test("a shortened text doesn't end in half a character", () => {
  expect(convertStringToMax("a😀b", 2)).toBe("a😀");
  expect(convertStringToMax("हिन्दी", 1)).toBe("हि");
  expect(convertStringToMax("🇧🇷🇵🇹", 1)).toBe("🇧🇷");
});

// Only a record whose text is a string, or absent, counts as wrapped content. With any other text
// the whole JSON is shown, so nothing but a string reaches the screen.
test.each<[unknown, string]>([
  ["  word ", "word"],
  ['{"text":"a","mentions":[]}', "a"],
  [{ text: "a" }, "a"],
  ["{bad", "{bad"],
  ["[1,2]", "[1,2]"],
  ['{"text":{"x":1}}', '{"text":{"x":1}}'],
  ['{"text":null}', '{"text":null}'],
  [{ text: 5 }, '{"text":5}'],
  [7, "7"],
])("the content %j shows as %j", (content, text) => {
  expect(smartParse(content, true)).toBe(text);
  expect(smartParse(content).text).toBe(text);
});

test("only an official account's JSON gives way to the text in it", () => {
  // 000000123 is official here through the record's own list, which applies while no list is
  // stored under SPECIAL_YARVO_NUMBERS.
  const content = ' {"text":"a","price":5}';
  expect(wordsOf({ user: "000000123", content })).toBe("a");
  expect(wordsOf({ user: "222222222", content })).toBe(content.trim());
});

test.each(["null", "[]", '{"path":{},"text":[1]}', "", null, 5])(
  "the picture content %j still has a path and a caption that can be drawn",
  (content) => {
    const { path, text = "" } = parseImageVideoContent(content);
    expect([typeof path, typeof text]).toEqual(["string", "string"]);
  },
);

test("the tolerant readers decode what they can and fall back on the rest", () => {
  expect([" [1]", "null", "true", "{bad", 5].map((value) => safeJSONParse(value, "none"))).toEqual([
    [1],
    "none",
    "none",
    "none",
    "none",
  ]);
  // The first decoding yields text again and the second the record, which is why the reader loops
  // until the result is no longer text.
  const twice = JSON.stringify(JSON.stringify({ mediaNotRestored: true }));
  expect([twice, "abc", ""].map(parseTwiceStringifiedData)).toEqual([
    { mediaNotRestored: true },
    null,
    "",
  ]);
  expect(isMediaMissingFromBackup({ metaData: twice })).toBe(true);
  expect(isMediaMissingFromBackup({ metaData: twice, isMediaAvailable: 1 })).toBe(false);
});

// Times are in milliseconds and the older message is from 1: 30000 is within the minute that a run
// allows, 90000 isn't. A pause ends the run but adds no gap, since spacing ignores time.
test.each<[string, object, number, boolean]>([
  ["the same sender soon after", { created: "30000" }, 0, false],
  ["the same sender after a pause", { created: "90000" }, 0, true],
  ["another sender", { user: "222222222" }, 16, true],
  ["an event", { type: EMsgTypes.missedCall }, 16, true],
  ["a view-once picture", { isViewOnce: true }, 2, false],
])("a bubble followed by %s", (_, change, gap, closesRun) => {
  const older = messageFrom({ type: EMsgTypes.text, user: "111111111", created: "1" });
  const newer = { ...older, ...change };
  // The two helpers take the pair in opposite order: spacing looks up from the newer message, the
  // end of a run down from the older one.
  expect(getMessageSpacing(newer, older)).toBe(gap);
  expect(isLastInStack(older, newer)).toBe(closesRun);
});

test("only a whole listed number is official", () => {
  supportTeam.set('["123456789","000000777"]');
  expect(["000000777", "12345678", "", undefined].map(isYarvoSupportTeam)).toEqual([
    true,
    false,
    false,
    false,
  ]);
  prefService.setSetting("SPECIAL_YARVO_NUMBERS", '["000000555"]');
  // The stored list replaces the record's own, so 000000123 is no longer official. The arrow
  // function keeps map's index out of `includeSupport`: index 2 would be truthy and let the
  // support number 123456789 through.
  expect(["000000555", "000000123", "123456789"].map((n) => isSpecialNumber(n))).toEqual([
    true,
    false,
    false,
  ]);
  expect(isSpecialNumber("123456789", true)).toBe(true);
});

test("colours are read in hex and rgb", () => {
  expect(["#fff", "#000000", "rgb(200, 200, 200)", "#12"].map(isColorLightOrDark)).toEqual([
    "light",
    "dark",
    "light",
    "dark",
  ]);
  expect(() => isColorLightOrDark("red")).toThrow("Invalid color format");
  // Any opacity counts as black in rgba, but hex with an alpha digit isn't recognised.
  expect([" RGBA(0, 0, 0, .5)", "#0001"].map(isBlackColor)).toEqual([true, false]);
});

test("a file's type follows its last extension", () => {
  expect(["a.b.PDF", "a.pdf.zip", "pdf"].map(getMimeType)).toEqual([
    "application/pdf",
    "*/*",
    "*/*",
  ]);
});

// With a count of 0 the step is never called. Otherwise the loop runs step 0 by itself, each
// next() asks for one more, and after a break next() does nothing.
test("a loop ends once, by its count or by a break", () => {
  const seen: unknown[] = [];
  asyncLoop(
    0,
    () => seen.push("never"),
    (outcome) => seen.push(outcome),
  );
  const loop = asyncLoop(
    5,
    (step) => seen.push(step.iteration()),
    (outcome) => seen.push(outcome),
  );
  loop.next();
  loop.break();
  loop.next();
  expect(seen).toEqual(["finish", 0, 1, "break"]);
});

test("random texts and recovery words have the size asked for", async () => {
  expect(generateRandomString(200)).toMatch(/^[A-Za-z0-9]{200}$/);
  expect(generateRandomString(-1)).toBe("");
  expect(await loadBip39Words()).toHaveLength(2048);
});

// Closing punctuation belongs to the sentence, but a bracket opened within the address stays, as
// in "Tea_(drink)". A bare domain needs a known ending and no @ before it, and accented letters
// count as letters, so neither "cher.de" nor "José.Me" is cut out of a longer word.
test.each([
  ["see https://example.test/a?b=1.", ["https://example.test/a?b=1"]],
  ["(www.example.test) or example.com/x, too", ["www.example.test", "example.com/x"]],
  ["mail ada@example.com about notes.txt at 3.30", []],
  [
    "(http://a.example/Tea_(drink)), [www.a.example/b].",
    ["http://a.example/Tea_(drink)", "www.a.example/b"],
  ],
  ["看https://a.example/茶。很好（example.com/x），", ["https://a.example/茶", "example.com/x"]],
  ["هل رأيت https://a.example/b؟", ["https://a.example/b"]],
  ["bücher.de, not jörg@bücher.de or José.Meñez", ["bücher.de"]],
])("the links in %j", (text, links) => {
  expect(text.match(globalState.linkRegex) ?? []).toEqual(links);
});
