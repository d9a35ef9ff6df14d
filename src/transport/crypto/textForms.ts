// One phone scans what another shows, so the pairing can never change.
const HEX_DIGITS = "0123456789abcdefABCDEF";
const KEY_SYMBOLS = "!#$%&()*+-:;<=>?@[]^{}";

function translate(text: string, from: string, to: string): string {
  return Array.from(text, (character) => to[from.indexOf(character)] ?? "").join("");
}

/** A hex key as the symbols behind its QR code. */
export const hexToBytes = (hex: string): string => translate(hex, HEX_DIGITS, KEY_SYMBOLS);

/** The hex key that scanned symbols stand for. */
export const bytesToHex = (symbols: string): string => translate(symbols, KEY_SYMBOLS, HEX_DIGITS);
