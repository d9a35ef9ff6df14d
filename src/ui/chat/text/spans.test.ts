import { expect, test } from "vitest";
import { emojiSizeOf, emojiSpans, linkSpans, type Span, searchSpans } from "./spans";

const marked = (spans: Span[]) =>
  spans.map(({ text, isMatch }) => (isMatch ? `<${text}>` : text)).join("");

test.each([
  ["a.c abc A.C", "a.c", "<a.c> abc <A.C>"],
  ["Why (not)?", "(not)?", "Why <(not)?>"],
  ["a\\b [c-d] $&", "\\b [c-d] $&", "a<\\b [c-d] $&>"],
  ["İ ПРИВЕТ привет", "Привет", "İ <ПРИВЕТ> <привет>"],
  ["Inês, INES, Ine\u0302s", " ines ", "<Inês>, <INES>, <Ine\u0302s>"],
  ["nothing", "else", "nothing"],
])(
  "in %j a search for %j is literal and ignores case and accents",
  (text, searchText, expected) => {
    expect(marked(searchSpans(text, searchText))).toBe(expected);
  },
);

test.each([
  ["see https://a.example/x?y=1 now", "see <https://a.example/x?y=1> now"],
  ["HTTP://A.EXAMPLE\nhttp://b.example", "<HTTP://A.EXAMPLE>\n<http://b.example>"],
  ["javascript:alert(1) data:text/html,x ftp://a", "javascript:alert(1) data:text/html,x ftp://a"],
  ["javascript://https://a.example", "javascript://<https://a.example>"],
])("only web addresses are links in %j", (text, expected) => {
  expect(marked(linkSpans(text))).toBe(expected);
});

test("an emoji of several characters is one span", () => {
  expect(marked(emojiSpans("hi 👨‍👩‍👧👍🏽 1"))).toBe("hi <👨‍👩‍👧><👍🏽> 1");
});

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
