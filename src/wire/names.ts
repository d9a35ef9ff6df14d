import { latinDigits } from "./numbers";
import { withoutUnseen } from "./trim";

/** Beside each letter stand small capitals, and those of other scripts that look the same. */
const LOOKALIKES: Readonly<Record<string, string>> = {
  a: "a\u1D00\u0251\u0430\u03B1\u13AA",
  i: "i1l\u026A\u0131\u0456\u03B9",
  n: "n\u0274\u0578",
  o: "o0\u1D0F\u043E\u03BF\u0585",
  q: "q\uA7AF\u051B",
  r: "r\u0280\u1D26\u0433\u13A1",
  u: "u\u1D1C\u03C5\u057D",
  v: "v\u1D20\u0475\u03BD\u13D9",
  y: "y\u028F\u0443\u04AF\u03C5\u13A9",
};
const OWN_WORDS = ["yarvo", "yarvi", "quon"];

/** Whole anywhere, or spaced out as words of their own: "Harry Arvo" is somebody's name. */
const makePatterns = () =>
  OWN_WORDS.flatMap((word) => {
    const letters = [...word].map((letter) => `[${LOOKALIKES[letter]}]`);
    const spacedOut = letters.join("[^\\p{L}\\p{N}]*");
    return [letters.join(""), `(?<![\\p{L}\\p{N}])${spacedOut}(?![\\p{L}\\p{N}])`];
  }).map((pattern) => new RegExp(pattern, "iu"));
let patterns: RegExp[] | undefined;

const USER_NUMBER = /\d{9}/;

/** A name that could pass for the service or for another account's number. No blanks, dots or accents hide it. */
export function isBorrowedName(name: string): boolean {
  // This also makes plain letters of those that are drawn bold, in circles or full width.
  const bare = withoutUnseen(name).normalize("NFKD").replace(/\p{M}/gu, "");
  patterns ??= makePatterns();
  const isOurs = patterns.some((pattern) => pattern.test(bare));
  return isOurs || USER_NUMBER.test(latinDigits(bare.replace(/\s/g, "")));
}
