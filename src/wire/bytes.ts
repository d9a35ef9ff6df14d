/**
 * Turns bytes into text and back in three forms: UTF-8, hexadecimal and base64. The functions keep
 * no state between calls, and each array or string they return is new, so the input stays as it
 * was. `Bytes` rules out an array that lies over a `SharedArrayBuffer`.
 */
export type Bytes = Uint8Array<ArrayBuffer>;

const encoder = new TextEncoder();
/**
 * Despite its name, the option keeps a leading byte order mark in the text, so it survives being
 * encoded again.
 */
const decoder = new TextDecoder("utf-8", { ignoreBOM: true });

export const utf8ToBytes = (text: string): Bytes => encoder.encode(text);
export const bytesToUtf8 = (bytes: Uint8Array | ArrayBuffer): string => decoder.decode(bytes);

export function toHex(bytes: Uint8Array): string {
  let hex = "";
  for (const byte of bytes) hex += byte.toString(16).padStart(2, "0");
  return hex;
}

export function fromHex(hex: string): Bytes {
  // Without this check a pair like "zz" would parse to NaN and be stored as 0. Empty text passes
  // and gives no bytes.
  if (!/^(?:[0-9a-f]{2})*$/i.test(hex)) throw new Error("Not hexadecimal text");
  const bytes = new Uint8Array(hex.length / 2);
  for (let i = 0; i < bytes.length; i++)
    bytes[i] = Number.parseInt(hex.slice(2 * i, 2 * i + 2), 16);
  return bytes;
}

export function toBase64(bytes: Uint8Array): string {
  // In slices, since every byte becomes an argument.
  const slice = 0x2000;
  let binary = "";
  for (let start = 0; start < bytes.length; start += slice) {
    binary += String.fromCharCode(...bytes.subarray(start, start + slice));
  }
  // Encoded only once joined: 8192 is no multiple of 3, so slices encoded singly would leave
  // padding in the middle.
  return btoa(binary);
}

export function fromBase64(text: string): Bytes {
  const binary = atob(text);
  const bytes = new Uint8Array(binary.length);
  for (let i = 0; i < bytes.length; i++) bytes[i] = binary.charCodeAt(i);
  return bytes;
}

export function concatBytes(...parts: Uint8Array[]): Bytes {
  const joined = new Uint8Array(parts.reduce((length, part) => length + part.length, 0));
  let offset = 0;
  for (const part of parts) {
    joined.set(part, offset);
    offset += part.length;
  }
  return joined;
}
