import { Fragment, type ReactNode } from "react";
import { keepNumbers } from "@/core/helpers/text";

/**
 * The search begins only where a word does, or a text of many long words would hold its reader up
 * too.
 */
const ENDLESS_WORD = /(?<![\S\u00a0])[\S\u00a0]{1000}/;
/** Together with what hangs on its last letter, unless that is endless itself. */
const PIECE = /.{1,250}(?:[\p{M}\p{Emoji_Modifier}\u200d]|(?<=\u200d).){0,20}/gsu;

/** No text that is written here is longer. */
const LONGEST_TEXT = 10_000;
/** A block ends at a blank, if there is one. */
const BLOCK = /.{1,5000}(?<=\s|$)|.{1,5000}/gsu;

/** A function and no component, since every text of a chat comes here. */
function piecesOf(text: string): ReactNode {
  if (!ENDLESS_WORD.test(text)) return text;
  return text.match(PIECE)?.map((piece, index) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: a piece has nothing but its place
    <Fragment key={index}>
      {piece}
      <wbr />
    </Fragment>
  ));
}

/**
 * Somebody's text, which wraps. The time that browsers take for a word grows with its square: one of
 * ninety thousand letters would hold its reader's app up for a minute, so it may break within. So does
 * the time for a block whose letters change their direction, so an endless text goes on in another one.
 */
export function Words({ text }: { text: string }) {
  const shown = keepNumbers(text);
  if (shown.length <= LONGEST_TEXT) return piecesOf(shown);
  return shown.match(BLOCK)?.map((block, index) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: as above
    <span key={index} style={{ display: "block" }}>
      {piecesOf(block)}
    </span>
  ));
}
