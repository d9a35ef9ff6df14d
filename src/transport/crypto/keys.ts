/*
 * Agrees on shared secrets and makes key pairs, hashes and random bytes, all with the device's
 * ciphers.
 */
import { device, type KeyPair } from "@/device";
import { fromBase64, toBase64, toHex } from "@/wire/bytes";
import { pointOf } from "@/wire/keys";

/** In hex. The empty text when a key is missing or is none. */
export async function getSharedSecretKey({
  myPrivateKey,
  otherUserPublicKey,
}: {
  myPrivateKey: string | null | undefined;
  otherUserPublicKey: string | null | undefined;
}): Promise<string> {
  if (!myPrivateKey || !otherUserPublicKey) return "";
  try {
    // Parsing the other key inside the `try` turns a malformed one into the empty result, just
    // like a failure of the device. Callers must therefore check for the empty text, since nothing
    // is thrown.
    const point = toBase64(pointOf(otherUserPublicKey));
    return toHex(fromBase64(await device.ciphers.generateSecret(myPrivateKey, point)));
  } catch {
    return "";
  }
}

export const getUserKeys = (): Promise<KeyPair> => device.ciphers.createKeyPair();

/** In 64 hex digits. */
export const createHash = (passString: string): Promise<string> =>
  device.ciphers.createHash(passString);

/** In Base64. */
export const generateRandomBytes = (count: number): Promise<string> =>
  device.ciphers.generateRandomBytes(count);
