import createEmojiRegex from "emoji-regex";
import { globalState } from "@/core/globalState";
import { EMOJI_CHARACTERS, EMOJI_SEQUENCES, LONE_EMOJI } from "./emojiTables";

globalState.emojiRegex = createEmojiRegex();

// The sets are our own tables, not the engine's classes, so that every phone draws a text alike.

const EMOJI_CHARACTER = new RegExp(`[${EMOJI_CHARACTERS}]`, "gu");
const EMOJI_OR_SPACES = new RegExp(`^[${EMOJI_CHARACTERS}\\s]*$`, "u");
const LONE = new RegExp(`[${LONE_EMOJI}]`, "gu");
const SEQUENCE = `(?:${EMOJI_SEQUENCES}|[${LONE_EMOJI}])`;
const ONE_SEQUENCE = new RegExp(`^${SEQUENCE}$`, "u");
const FEW_SEQUENCES = new RegExp(`^${SEQUENCE}{0,3}$`, "u");
const ONLY_SEQUENCES = new RegExp(`^${SEQUENCE}*$`, "u");

/** Emoji characters by Unicode's word, but only as part of a keycap. */
const KEYCAP_BASE = /[\d#*]/;
const ANIMATED_FACE =
  /[\u{1F47F}\u{1F600}-\u{1F621}\u{1F623}-\u{1F625}\u{1F627}-\u{1F637}\u{1F641}-\u{1F644}\u{1F910}-\u{1F913}\u{1F915}\u{1F917}\u{1F920}\u{1F922}-\u{1F925}\u{1F927}-\u{1F92C}\u{1F92E}\u{1F970}\u{1F971}\u{1F973}-\u{1F976}\u{1F97A}\u{1F9D0}\u{1FAE2}\u{1FAE8}]/u;

const FEW = 3;

const countOf = (pattern: RegExp, text: string) => text.match(pattern)?.length ?? 0;

/** Nothing but emoji, and at most three. */
export function isOnlyOneEmoji(text: string): boolean {
  if (EMOJI_OR_SPACES.test(text)) {
    return countOf(EMOJI_CHARACTER, text) <= FEW && !KEYCAP_BASE.test(text);
  }
  return countOf(LONE, text) <= FEW && ONLY_SEQUENCES.test(text);
}

/** Exactly one emoji or blank. */
export function oneEmojiOrSpaceRegex(text: string): boolean {
  const isOneCharacter = EMOJI_OR_SPACES.test(text) && [...text].length === 1;
  return isOneCharacter ? !KEYCAP_BASE.test(text) : ONE_SEQUENCE.test(text);
}

/** At most three emoji or blanks. */
export function moreEmojiOrSpaceRegex(text: string): boolean {
  const isFewCharacters = EMOJI_OR_SPACES.test(text) && [...text].length <= FEW;
  return isFewCharacters ? !KEYCAP_BASE.test(text) : FEW_SEQUENCES.test(text);
}

export function isEmojiAnimated(text: string): boolean {
  return EMOJI_OR_SPACES.test(text) && ANIMATED_FACE.test(text);
}
