/** What every search overlooks: case, accents, stray blanks, and which keyboard something was typed on. */
import { plainText } from "@/wire/letters";

const LAST_ACCENTED_LETTER = 0x1fff;
const HAS_KIN = /[\p{LC}\p{Nd}\p{Script=Arabic}\p{Script=Devanagari}\p{Script=Bengali}'"ʼ]/u;
const KIN_BEYOND = "‘’“”„０１２３４５６７８９";
/** Marks that keep a pasted number or name in its direction. */
const DIRECTIONS = /[\u200E\u200F\u202A-\u202E\u2066-\u2069]/g;
const BLANKS = [" ", "\n", "\t", "\u00A0"];
/** The database refuses a longer pattern. */
const LONGEST_SEARCH = 150;

/** Most names have only these characters, and a search looks through thousands at each letter that is typed. */
const SIMPLE = /^[ -~]*$/;
/** "Anne-Marie" is also Anne Marie, "O'Neill" Oneill, and "Anna (417)" Anna 417. */
const BETWEEN_PARTS = /[ .'()-]/g;

function packed(text: string): string {
  if (SIMPLE.test(text)) return text.replace(BETWEEN_PARTS, "").toLowerCase();
  return plainText(text.replace(DIRECTIONS, "")).replace(BETWEEN_PARTS, "");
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
