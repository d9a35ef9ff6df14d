const ALWAYS_INVISIBLE = /[\u200B\uFFFC]/g;
const BLANK_AT_AN_END = /\s|\u200C|\u200D/;
/** Also marks of direction, fillers, and the Braille sign without a dot. */
const NOTHING_TO_SEE = /^[\s\p{Default_Ignorable_Code_Point}\u2800]*$/u;

// A pattern anchored at the end would take quadratic time on a peer's long run of blanks.
export function trimWhile(text: string, isBlank: RegExp): string {
  let start = 0;
  let end = text.length;
  while (start < end && isBlank.test(text.charAt(start))) start++;
  while (end > start && isBlank.test(text.charAt(end - 1))) end--;
  return text.slice(start, end);
}

/**
 * Trims what a person typed, so that a text of invisible characters counts as empty. Joiners go
 * from the ends only: inside a word they are part of Persian spelling and of joined emoji.
 */
export function trim(text: string): string {
  const trimmed = trimWhile(text.replace(ALWAYS_INVISIBLE, ""), BLANK_AT_AN_END);
  return NOTHING_TO_SEE.test(trimmed) ? "" : trimmed;
}

/** Invisible characters that come along when text is copied, and the mark that stands for a picture. */
const UNSEEN = /[\p{Default_Ignorable_Code_Point}\uFFFC]/gu;

/** For what is compared letter by letter. A text to read needs its joiners: see `trim`. */
export const withoutUnseen = (text: string): string => text.replace(UNSEEN, "");

/** These marks turn round whatever follows them, so a name would rewrite the sentence in which it stands. */
const TURNING = /[\u202A-\u202E\u2066-\u2069]/g;
const CONTROLS = /\p{Cc}+/gu;
/** No script needs as many on one letter. A tower of them would stand over the lines above. */
const MORE_MARKS = /([\p{M}\u200C\u200D]{6})[\p{M}\u200C\u200D]+/gu;

/** What others read as somebody's name, or a group's: one line, in the order in which it is written. */
export function trimName(name: string): string {
  return trim(name.replace(TURNING, "").replace(CONTROLS, " ").replace(MORE_MARKS, "$1"));
}
