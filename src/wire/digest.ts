import { toHex, utf8ToBytes } from "./bytes";

/**
 * The fixed word inside password digests and transport keys. It is public, so it protects nothing;
 * changing it signs every account out for good.
 */
const DIGEST_WORD = "seal";

/** SHA-256 in 64 hex digits. */
export async function createHash(text: string): Promise<string> {
  return toHex(new Uint8Array(await crypto.subtle.digest("SHA-256", utf8ToBytes(text))));
}

/** `secret` is the account's password, or its PIN while it has none. */
export function passwordDigest(userNumber: string, secret: string): Promise<string> {
  return createHash(`${userNumber}_${DIGEST_WORD}_${secret}`);
}

/**
 * Names a device to all others. Its id stays secret: with it, whoever knows the password could pose as that
 * device, long after his own was signed out. A handle stays as it is.
 */
export async function deviceHandle(udid: string): Promise<string> {
  return /^[0-9a-f]{64}$/.test(udid) ? udid : createHash(`device ${udid}`);
}

/** What an account's transport key is the digest of. */
export const transportWord = (userNumber: string): string => `${DIGEST_WORD}_${userNumber}`;

/** Anyone can derive this key from the number: being readable under it proves no identity. */
export function transportKey(userNumber: string): Promise<string> {
  return createHash(transportWord(userNumber));
}
