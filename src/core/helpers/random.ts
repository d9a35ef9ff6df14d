// Both texts made here end up in tokens, so they draw from the secure generator only.

const ALPHABET = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789";

export function generateRandomString(length: number): string {
  let text = "";
  while (text.length < length) {
    // Six bits give 64 values; `charAt` drops the two beyond the alphabet, so none is favoured.
    for (const byte of crypto.getRandomValues(new Uint8Array(64)))
      text += ALPHABET.charAt(byte & 63);
  }
  return text.slice(0, length);
}

export function uuidv4(): string {
  return crypto.randomUUID();
}
