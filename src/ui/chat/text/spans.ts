import { globalState } from "@/core/globalState";
import { searchedForms } from "@/core/helpers/search";
import {
  isOnlyOneEmoji,
  moreEmojiOrSpaceRegex,
  oneEmojiOrSpaceRegex,
} from "@/services/texts/emoji";
import { ACCENTS, JOINED, plainText } from "@/wire/letters";

/** A run of a text. Joined again, the runs are the text. */
export interface Span {
  text: string;
  /** Where it starts. */
  at: number;
  isMatch: boolean;
}

/** No other address opens as it stands. */
const WEB_ADDRESS = /^https?:/i;
const PATTERN_SIGN = /[\\^$.*+?()[\]{}|]/g;
/** Three of the longest emoji, with room to spare: a longer text needn't be looked at. */
const LONGEST_EMOJI_TEXT = 64;

/** Each match becomes an element, and tens of thousands would hold up the opening of the chat. */
const MOST_MATCHES = 1000;

/** Whether there may be more matches than the spans mark. */
export const areFull = (spans: readonly Span[]) =>
  spans.filter(({ isMatch }) => isMatch).length === MOST_MATCHES;

function cutAt(pattern: RegExp, text: string): Span[] {
  const spans: Span[] = [];
  let at = 0;
  const add = (end: number, isMatch: boolean) => {
    if (end > at) spans.push({ text: text.slice(at, end), at, isMatch });
    at = end;
  };
  let matches = 0;
  for (const { index, 0: match } of text.matchAll(pattern)) {
    add(index, false);
    add(index + match.length, true);
    matches += 1;
    if (matches === MOST_MATCHES) break;
  }
  add(text.length, false);
  return spans;
}

export const linkSpans = (text: string) =>
  cutAt(globalState.linkRegex, text).map((span) => ({
    ...span,
    isMatch: span.isMatch && WEB_ADDRESS.test(span.text),
  }));

export const emojiSpans = (text: string) => cutAt(new RegExp(globalState.emojiRegex), text);

/** The marks that `keepNumbers` sets. */
const HOLDS = "\u2066\u2069";

const anyOf = (forms: readonly string[]) =>
  `[${forms.join("").replace(PATTERN_SIGN, "\\$&")}][${ACCENTS}${HOLDS}]*`;

/** Those that count as two letters of which `letter` is the first, or the last. */
const joinedWith = (letter: string | undefined, place: 0 | 1) =>
  Object.entries(JOINED).flatMap(([letters, forms]) => (letters[place] === letter ? forms : []));

/** Literally, but for case, accents and blanks. */
export function searchSpans(text: string, searchText: string): Span[] {
  const letters = [...plainText(searchText)];
  const sets = searchedForms(searchText);
  let pattern = "";
  for (let at = 0; at < sets.length; at++) {
    const [forms = [], next = []] = sets.slice(at, at + 2);
    const joined = JOINED[`${letters[at]}${letters[at + 1]}`];
    if (joined) {
      pattern += `(?:${anyOf([joined])}|${anyOf(forms)}${anyOf(next)})`;
      at += 1;
    } else {
      const halves = [
        ...(at === 0 ? joinedWith(letters[at], 1) : []),
        ...(at === sets.length - 1 ? joinedWith(letters[at], 0) : []),
      ];
      pattern += anyOf([...forms, ...halves]);
    }
  }
  return cutAt(new RegExp(pattern, "gu"), text);
}

/** Only what needs a clip has one: in every row it would cost each frame of a scroll. */
export const hasStackedAccents = (text: string) => /\p{M}{3}/u.test(text);

export type EmojiSize = "single" | "short" | "spaced";

/** How large a text of nothing but a few emoji is drawn; undefined for any other. */
export function emojiSizeOf(text: string): EmojiSize | undefined {
  if (!text.trim() || text.length > LONGEST_EMOJI_TEXT || !isOnlyOneEmoji(text)) return undefined;
  if (oneEmojiOrSpaceRegex(text)) return "single";
  return moreEmojiOrSpaceRegex(text) ? "short" : "spaced";
}
