import { loadBip39Words } from "@/core/helpers/recoveryWords";
import { withoutUnseen } from "@/core/helpers/text";
import { createHash } from "@/wire/digest";

export const RECOVERY_PHRASE_LENGTH = 12;

/** Below `limit`, each as likely as any other. */
function drawIndex(limit: number): number {
  const fair = Math.floor(2 ** 32 / limit) * limit;
  for (;;) {
    const [drawn = 0] = crypto.getRandomValues(new Uint32Array(1));
    if (drawn < fair) return drawn % limit;
  }
}

export function drawPhrase(words: readonly string[]): string[] {
  if (words.length < RECOVERY_PHRASE_LENGTH) return [];
  const phrase = new Set<string>();
  while (phrase.size < RECOVERY_PHRASE_LENGTH) phrase.add(words[drawIndex(words.length)] ?? "");
  return [...phrase];
}

/** Twelve different words. They are stored nowhere. */
export const generateRecoveryPhrase = async () => drawPhrase(await loadBip39Words());

/** In small Latin letters. Of the capital I in a picture of the phrase a Turkish keyboard makes "ı". */
function plainWords(text: string): string {
  return withoutUnseen(text.normalize("NFKC")).replace(/[İı]/g, "i").toLowerCase();
}

/** Whoever types the shown words means the same phrase, whatever the spaces and capitals. */
export function normalisePhrase(phrase: readonly string[] | string): string {
  return plainWords(typeof phrase === "string" ? phrase : phrase.join("")).replace(/\s/g, "");
}

export function splitPhrase(text: string): string[] {
  return plainWords(text).split(/\s+/).filter(Boolean);
}

/** The empty text when there is no phrase, or nobody whose it would be. */
export async function derivePhraseKey(
  phrase: readonly string[] | string,
  account: string,
): Promise<string> {
  const text = normalisePhrase(phrase);
  return text && account ? createHash(`${text}_${account}`) : "";
}
