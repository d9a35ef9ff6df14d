/** Which letters count as the same, wherever texts or names are compared: case and accents make no difference. */
import { latinDigits } from "./numbers";

/**
 * Those of Latin, Greek and Cyrillic letters, and what Arabic and Persian may leave out: vowel signs,
 * hamza, and the joiner within a word. Then the dot below Hindi and Bengali letters, which one keyboard
 * writes apart and another doesn't. Other marks make another letter.
 */
export const ACCENTS =
  "\u0300\u0301\u0302\u0303\u0304\u0306\u0307\u0308\u0309\u030A\u030B\u030C\u031B\u0323\u0326\u0327\u0328" +
  "\u0640\u064B\u064C\u064D\u064E\u064F\u0650\u0651\u0652\u0653\u0654\u0655\u200C" +
  "\u093C\u09BC";
const ANY_ACCENT = new RegExp(`[${ACCENTS}]`, "g");
/** Letters that count as two, which other keyboards write instead. */
export const JOINED: Readonly<Record<string, string>> = { ss: "ßẞ", ae: "æÆ", oe: "œŒ" };
/** Letters that Unicode doesn't take apart, or has twice, once for each of two keyboards. */
const KIN: Readonly<Record<string, string>> = {
  ...{ ß: "ss", æ: "ae", œ: "oe", ø: "o", ł: "l", đ: "d", ħ: "h" },
  ...{
    "\u0649": "\u064A",
    "\u06CC": "\u064A",
    "\u06A9": "\u0643",
    "\u0629": "\u0647",
    "\u0671": "\u0627",
  },
  ...{ "‘": "'", "’": "'", ʼ: "'", "“": '"', "”": '"', "„": '"' },
};

const plainLetters = new Map<string, string>();

function plainLetter(letter: string): string {
  const known = plainLetters.get(letter);
  if (known !== undefined) return known;
  // By way of the capital, which a final sigma and a dotless i share with their kin.
  const capital = letter.toUpperCase();
  const small = (capital.length === letter.length ? capital : letter).toLowerCase();
  const plain = KIN[small] ?? latinDigits(small);
  plainLetters.set(letter, plain);
  return plain;
}

/** In small letters, without accents, and with single blanks between its words. */
export function plainText(text: string): string {
  const bare = text.normalize("NFD").replace(ANY_ACCENT, "").normalize("NFC");
  return Array.from(bare.trim().replace(/\s+/g, " "), plainLetter).join("");
}
