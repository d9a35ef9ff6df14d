/** The 2048 words of a recovery phrase, loaded when a backup first needs them. */
export async function loadBip39Words(): Promise<readonly string[]> {
  return (await import("@scure/bip39/wordlists/english.js")).wordlist;
}
