import { concatBytes, fromBase64, fromHex, toBase64 } from "@/wire/bytes";

/** Appends its own key to a ciphertext. That hides nothing, so only the transport layer accepts it. */
export function joinTrailingKey(ciphertext: string, key: string): string {
  return toBase64(concatBytes(fromBase64(ciphertext), fromHex(key)));
}
