/** What every search overlooks: case, accents and stray blanks. */

/** Those of Latin, Greek and Cyrillic letters. The marks of other scripts make another letter. */
export const ACCENTS =
  "\u0300\u0301\u0302\u0303\u0304\u0306\u0307\u0308\u0309\u030A\u030B\u030C\u031B\u0323\u0326\u0327\u0328";
const ANY_ACCENT = new RegExp(`[${ACCENTS}]`, "g");
/** Unicode doesn't take these apart. */
const STROKED: Record<string, string> = { ø: "o", ł: "l", đ: "d", ħ: "h" };
const LAST_ACCENTED_LETTER = 0x1fff;
const BLANKS = [" ", "\n", "\t", "\u00A0"];
/** The database refuses a longer pattern. */
const LONGEST_SEARCH = 150;

function plainLetter(letter: string): string {
  // By way of the capital, which a final sigma and a dotless i share with their kin.
  const capital = letter.toUpperCase();
  const small = (capital.length === letter.length ? capital : letter).toLowerCase();
  return STROKED[small] ?? small;
}

/** In small letters, without accents, and with single blanks between its words. */
export function plainText(text: string): string {
  const bare = text.normalize("NFD").replace(ANY_ACCENT, "").normalize("NFC");
  return Array.from(bare.trim().replace(/\s+/g, " "), plainLetter).join("");
}

/** For names and numbers, where blanks don't count at all. */
export function nameHolds(name: string, typed: string): boolean {
  const packed = (text: string) => plainText(text).replaceAll(" ", "");
  return packed(name).includes(packed(typed));
}

let formsByLetter: Map<string, string[]> | undefined;

function listForms(): Map<string, string[]> {
  const forms = new Map([[" ", BLANKS]]);
  for (let code = 0; code <= LAST_ACCENTED_LETTER; code++) {
    const letter = String.fromCodePoint(code);
    if (!/\p{LC}/u.test(letter)) continue;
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
