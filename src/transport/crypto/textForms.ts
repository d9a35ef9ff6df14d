import { bytesToUtf8, fromBase64, toBase64, utf8ToBytes } from "@/wire/bytes";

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

const withoutPadding = (base64: string) => base64.replace(/=+$/, "");

/** The text that `text` is the Base64 of, else `text` itself. */
export function decodeIfBase64(text: string): string {
  if (!/^[A-Za-z0-9+/]+={0,2}$/.test(text)) return text;
  const digits = withoutPadding(text);
  // One digit left over holds no whole byte.
  if (digits.length % 4 === 1) return text;
  const decoded = bytesToUtf8(fromBase64(digits));
  return withoutPadding(toBase64(utf8ToBytes(decoded))) === digits ? decoded : text;
}
