/** The forms of key pairs, which phones and the server make for one another. */
import { type Bytes, concatBytes, fromBase64, toBase64 } from "./bytes";

export const CURVE_NAME = "P-256";

/** Public keys are published without the byte that marks an uncompressed point. */
const POINT_MARKER = Uint8Array.of(0x04);

/** The point that a published key stands for. Throws when that isn't Base64. */
export const pointOf = (publicKey: string): Bytes =>
  concatBytes(POINT_MARKER, fromBase64(publicKey));

export const publicKeyOf = (point: Uint8Array): string =>
  toBase64(point.subarray(POINT_MARKER.length));
