import { loadBip39Words } from "@/core/helpers/recoveryWords";
import { createHash } from "@/wire/digest";

export const RECOVERY_PHRASE_LENGTH = 12;

/** They come along when text is copied, and nobody sees them. */
const INVISIBLE = /\u200B|\u200C|\u200D|\uFFFC/g;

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

/** Whoever types the shown words means the same phrase, whatever the spaces and capitals. */
export function normalisePhrase(phrase: readonly string[] | string): string {
  const text = typeof phrase === "string" ? phrase : phrase.join("");
  return text.replace(/\s/g, "").replace(INVISIBLE, "").toLowerCase();
}

export function splitPhrase(text: string): string[] {
  return text.replace(INVISIBLE, "").toLowerCase().split(/\s+/).filter(Boolean);
}

/** The empty text when there is no phrase, or nobody whose it would be. */
export async function derivePhraseKey(
  phrase: readonly string[] | string,
  account: string,
): Promise<string> {
  const text = normalisePhrase(phrase);
  return text && account ? createHash(`${text}_${account}`) : "";
}
