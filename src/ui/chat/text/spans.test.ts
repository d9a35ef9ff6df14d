/*
 * Pins how a text is cut into runs for searches, links and emoji, and what the components make of
 * such runs. The cutting is checked on plain strings in which the matches are bracketed. The
 * drawing is checked on static markup, which needs no browser: very long texts must stay small in
 * elements, and numbers in Arabic texts must stay in one piece.
 */
import { createElement } from "react";
import { renderToStaticMarkup } from "react-dom/server";
import { expect, test } from "vitest";
import { CustomTextMessageForMentionUsers } from "./EmojiSpans";
import { Highlights } from "./Highlights";
import { emojiSizeOf, emojiSpans, linkSpans, type Span, searchSpans } from "./spans";

/**
 * Runs that don't match are kept too, so a lost or doubled character fails a test as surely as a
 * wrong match.
 */
const marked = (spans: Span[]) =>
  spans.map(({ text, isMatch }) => (isMatch ? `<${text}>` : text)).join("");

// A joined letter can't be marked by half. "stras" ends on the first s of "ß" and so takes all of
// it, while "se" begins on the second and does the same.
test.each([
  ["a.c abc A.C", "a.c", "<a.c> abc <A.C>"],
  ["Why (not)?", "(not)?", "Why <(not)?>"],
  ["a\\b [c-d] $&", "\\b [c-d] $&", "a<\\b [c-d] $&>"],
  ["İ ПРИВЕТ привет", "Привет", "İ <ПРИВЕТ> <привет>"],
  ["Inês, INES, Ine\u0302s", " ines ", "<Inês>, <INES>, <Ine\u0302s>"],
  ["ल\u095Cका ल\u0921\u093Cका", "ल\u095Cका", "<ल\u095Cका> <ल\u0921\u093Cका>"],
  ["Die Hauptstraße", "hauptstrasse", "Die <Hauptstraße>"],
  ["Hauptstrasse, STRAẞE", "straße", "Haupt<strasse>, <STRAẞE>"],
  ["Straße, Strasse", "stras", "<Straß>e, <Stras>se"],
  ["Straße, Strasse", "se", "Stra<ße>, Stras<se>"],
  ["Cœur, coeur", "oeu", "C<œu>r, c<oeu>r"],
  ["nothing", "else", "nothing"],
])(
  "in %j a search for %j is literal and ignores case and accents",
  (text, searchText, expected) => {
    expect(marked(searchSpans(text, searchText))).toBe(expected);
  },
);

// The full stop that ends a sentence, Latin or Chinese, stays outside the link.
test.each([
  ["see https://a.example/x?y=1 now", "see <https://a.example/x?y=1> now"],
  [
    "Help: https://a.example/x. 请看http://b.example。",
    "Help: <https://a.example/x>. 请看<http://b.example>。",
  ],
  ["HTTP://A.EXAMPLE\nhttp://b.example", "<HTTP://A.EXAMPLE>\n<http://b.example>"],
  ["javascript:alert(1) data:text/html,x ftp://a", "javascript:alert(1) data:text/html,x ftp://a"],
  ["javascript://https://a.example", "javascript://<https://a.example>"],
])("only web addresses are links in %j", (text, expected) => {
  expect(marked(linkSpans(text))).toBe(expected);
});

test.each([
  ["emoji", undefined, "😀a"],
  ["what is looked for", "a", "a "],
])("a text full of %s holds nobody up, mentions between it or not", (_, searchText, unit) => {
  const one = { contentWithoutNames: [unit.repeat(30_000)], userNames: [] };
  // Again 30,000 units, but in 500 pieces of 60. Each piece stays far below the 1000 matches that
  // one cut allows, so the limit has to hold across the pieces.
  const many = {
    contentWithoutNames: Array.from({ length: 500 }, () => unit.repeat(60)),
    userNames: Array.from({ length: 499 }, () => "@Ada"),
  };
  for (const mentions of [one, many]) {
    const text = createElement(CustomTextMessageForMentionUsers, { ...mentions, searchText });
    const elements = renderToStaticMarkup(text).split("</").length;
    expect(elements).toBeLessThan(2000);
  }
  if (!searchText) return;
  const found = createElement(Highlights, { text: unit.repeat(30_000), searchText });
  expect(renderToStaticMarkup(found).split("</").length).toBeLessThan(2000);
});

test.each([
  ["a mark beside it", ["رقمي 482 905 317"], "رقمي"],
  ["a mark that ends in it", ["رقمي 482 905 317"], "رقمي 482"],
  ["a mention before it", ["رقم ", ": 482 905 317"], undefined],
  ["a mark in it, and a mention before it", ["رقم ", ": 482 905 317"], "905"],
])("a number in an Arabic text stays whole with %s", (_, contentWithoutNames, searchText) => {
  const text = { contentWithoutNames, userNames: ["@Ben"], searchText };
  const drawn = renderToStaticMarkup(createElement(CustomTextMessageForMentionUsers, text));
  expect(drawn.includes("<mark")).toBe(searchText !== undefined);
  // The tags go first, since a mark may begin or end inside the number. What remains must have one
  // pair of direction marks around all three groups.
  expect(drawn.replace(/<.*?>/g, "")).toContain("\u2066482 905 317\u2069");
});

test("an emoji of several characters is one span", () => {
  expect(marked(emojiSpans("hi 👨‍👩‍👧👍🏽 1"))).toBe("hi <👨‍👩‍👧><👍🏽> 1");
});

// The last text is 504 characters long and so fails on its length, though it holds just two emoji.
test.each([
  ["😂", "single"],
  ["😂😂", "short"],
  ["😂 😂 😂", "spaced"],
  ["😂😂😂😂", undefined],
  ["😂1", undefined],
  ["", undefined],
  [`😂${"\n".repeat(500)}😂`, undefined],
])("emoji size %#", (text, size) => {
  expect(emojiSizeOf(text)).toBe(size);
});
