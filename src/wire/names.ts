import { latinDigits } from "./numbers";
import { withoutUnseen } from "./trim";

/** Beside each letter stand those of Cyrillic and Greek that look the same. */
const OWN_WORDS =
  /[y\u0443\u04AF\u03C5][a\u0430\u03B1][r\u0433][v\u0475\u03BD](?:[o0\u043E\u03BF]|[i\u0456\u03B9])|[q\u051B][u\u03C5\u057D][o\u043E\u03BF][n\u0578\u03BD]/iu;
const USER_NUMBER = /\d{9}/;

/** A name that could pass for the service or for another account's number. Neither blanks nor accents hide it. */
export function isBorrowedName(name: string): boolean {
  // This also makes plain letters of those that are drawn bold, in circles or full width.
  const bare = withoutUnseen(name)
    .normalize("NFKD")
    .replace(/[\s\p{M}]/gu, "");
  const seen = latinDigits(bare);
  return OWN_WORDS.test(seen) || USER_NUMBER.test(seen);
}
