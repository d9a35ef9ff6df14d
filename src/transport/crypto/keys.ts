import { device, type KeyPair } from "@/device";
import { concatBytes, fromBase64, toBase64, toHex } from "@/wire/bytes";

const KEY_BYTES = 32;
/** Public keys are published without the byte that marks an uncompressed point. */
const POINT_MARKER = Uint8Array.of(0x04);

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
    const point = toBase64(concatBytes(POINT_MARKER, fromBase64(otherUserPublicKey)));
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

export const generatRandomSecretKey = (): Promise<string> => generateRandomBytes(KEY_BYTES);
