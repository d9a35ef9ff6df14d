/** What every search overlooks: case, accents, stray blanks, and which keyboard something was typed on. */
import { latinDigits } from "@/wire/numbers";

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
/** Letters that Unicode doesn't take apart, or has twice, once for each of two keyboards. */
const KIN: Record<string, string> = {
  ...{ ø: "o", ł: "l", đ: "d", ħ: "h" },
  ...{
    "\u0649": "\u064A",
    "\u06CC": "\u064A",
    "\u06A9": "\u0643",
    "\u0629": "\u0647",
    "\u0671": "\u0627",
  },
  ...{ "‘": "'", "’": "'", ʼ: "'", "“": '"', "”": '"', "„": '"' },
};
const LAST_ACCENTED_LETTER = 0x1fff;
const HAS_KIN = /[\p{LC}\p{Nd}\p{Script=Arabic}\p{Script=Devanagari}\p{Script=Bengali}'"ʼ]/u;
const KIN_BEYOND = "‘’“”„０１２３４５６７８９";
/** Marks that keep a pasted number or name in its direction. */
const DIRECTIONS = /[\u200E\u200F\u202A-\u202E\u2066-\u2069]/g;
const BLANKS = [" ", "\n", "\t", "\u00A0"];
/** The database refuses a longer pattern. */
const LONGEST_SEARCH = 150;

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

/** Most names have only these characters, and a search looks through thousands at each letter that is typed. */
const SIMPLE = /^[ -~]*$/;
/** "Anne-Marie" is also Anne Marie, and "O'Neill" Oneill. */
const BETWEEN_PARTS = /[ .'-]/g;

function packed(text: string): string {
  if (SIMPLE.test(text)) return text.replace(BETWEEN_PARTS, "").toLowerCase();
  return plainText(text.replace(DIRECTIONS, "")).replace(BETWEEN_PARTS, "").replaceAll("ß", "ss");
}

/** All names are compared with the same text, one after the other. */
let wanted = { typed: "", text: "" };

/** Searches names and numbers, where the signs between their parts don't count at all. */
export function nameHolds(name: string, typed: string): boolean {
  if (wanted.typed !== typed) wanted = { typed, text: packed(typed) };
  return wanted.text === "" || packed(name).includes(wanted.text);
}

let formsByLetter: Map<string, string[]> | undefined;

function listForms(): Map<string, string[]> {
  const forms = new Map([[" ", BLANKS]]);
  const letters = Array.from({ length: LAST_ACCENTED_LETTER + 1 }, (_, code) =>
    String.fromCodePoint(code),
  ).filter((letter) => HAS_KIN.test(letter));
  for (const letter of [...letters, ...KIN_BEYOND]) {
    const plain = plainText(letter);
    forms.set(plain, [...(forms.get(plain) ?? []), letter]);
  }
  return forms;
}

/** For each character that is searched for, all those that count as it in a text. */
export function searchedForms(typed: string): string[][] {
  formsByLetter ??= listForms();
  return [...plainText(typed)]
    .slice(0, LONGEST_SEARCH)
    .map((plain) => formsByLetter?.get(plain) ?? [...new Set([plain, plain.toUpperCase()])]);
}
