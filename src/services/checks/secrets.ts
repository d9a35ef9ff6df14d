const SHORTEST_PASSWORD = 8;
const FEWEST_PHRASE_WORDS = 2;

/** The rule that "PASS_STRENGTH_PROMPT" tells. */
export function checkPasswordStrength(password: string): boolean {
  const hasLetterAndOther = /\p{L}/u.test(password) && /\P{L}/u.test(password);
  return [...password].length >= SHORTEST_PASSWORD && hasLetterAndOther;
}

/** True while a recovery phrase has too few words. */
export function checkWordsLengthInString(phrase: string): boolean {
  return (phrase.match(/\S+/g)?.length ?? 0) < FEWEST_PHRASE_WORDS;
}
