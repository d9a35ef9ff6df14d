import { plainText } from "./letters";
import { latinDigits } from "./numbers";
import { withoutUnseen } from "./trim";

/** Beside each letter stand small capitals, and those of other scripts that look the same. */
const LOOKALIKES: Readonly<Record<string, string>> = {
  a: "a\u1D00\u0251\u0430\u03B1\u13AA",
  b: "b\u0299\u0432\u044C\u03B2\u13F4",
  c: "c\u1D04\u0441\u03F2\u13DF",
  d: "d\u1D05\u0501\u13A0",
  e: "e\u1D07\u0435\u03B5\u13AC",
  f: "f\uA730\u0584",
  g: "g\u0262\u0261\u0581\u13C0",
  h: "h\u029C\u04BB\u043D\u0397\u0570\u13BB",
  i: "i1l\u026A\u0131\u0456\u03B9",
  j: "j\u1D0A\u0458\u03F3\u13AB",
  k: "k\u1D0B\u043A\u03BA\u13E6",
  m: "m\u1D0D\u043C\u039C\u13B7",
  n: "n\u0274\u0578\u039D\u03B7",
  o: "o0\u1D0F\u043E\u03BF\u0585",
  p: "p\u1D18\u0440\u03C1\u13E2",
  q: "q\uA7AF\u051B",
  r: "r\u0280\u1D26\u0433\u13A1",
  s: "s\uA731\u0455\u13DA",
  t: "t\u1D1B\u0442\u03C4\u13A2",
  u: "u\u1D1C\u03C5\u057D",
  v: "v\u1D20\u0475\u03BD\u13D9",
  w: "w\u1D21\u051D\u0461\u13B3",
  x: "x\u0445\u03C7",
  y: "y\u028F\u0443\u04AF\u03C5\u03A5\u13A9",
  z: "z\u1D22\u03B6\u13C3",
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

/** A letter is listed in one case and stands for both, unless its capital looks like another letter and is listed there. */
function listPlain(): Map<string, string> {
  const pairs = Object.entries(LOOKALIKES).flatMap(([plain, same]) =>
    [...same].map((letter) => [letter, plain] as const),
  );
  const capitals = pairs.map(([letter, plain]) => [letter.toUpperCase(), plain] as const);
  return new Map([...capitals, ...pairs.reverse()]);
}
let plainByLetter: Map<string, string> | undefined;

/** A name's letters, and what a quick eye takes them for. */
function seenAs(name: string): string[] {
  plainByLetter ??= listPlain();
  const bare = withoutUnseen(name).normalize("NFKD");
  const looks = Array.from(bare, (letter) => plainByLetter?.get(letter) ?? letter).join("");
  const [letters = "", look = ""] = [bare, looks].map((text) =>
    plainText(text).replace(/[^\p{L}\p{M}\p{N}]/gu, ""),
  );
  return letters ? [letters, look.replaceAll("rn", "m").replaceAll("vv", "w")] : [bare];
}

const SIGN = "(?:[^\\p{L}\\p{M}\\p{N}]|\\p{Default_Ignorable_Code_Point})";
/** Enough signs would push what follows a name out of sight, and a tick at its end would vouch for it. */
const PADDING = new RegExp(`${SIGN}{2,}|${SIGN}$`, "gu");

/**
 * The name under which somebody enters a list whose owner hasn't typed one. People call themselves what they like, so
 * whoever could pass for somebody in the list is told from him by the end of his number. He may hide the whole of it.
 */
export function nameInList(name: string, number: string, names: readonly string[]): string {
  const seen = seenAs(name);
  const isTaken = names.some((other) => seenAs(other).some((form, at) => form === seen[at]));
  if (!isTaken) return name;
  return `${name.replace(PADDING, " ").trim() || name} (${number.slice(-3)})`;
}
