/** Each file has a key of its own, derived from the chat's key and the file's salt. */
import { fromHex, toHex, utf8ToBytes } from "@/wire/bytes";

const PURPOSE = "Yarvo file, format 1";
const KEY_BITS = 256;
/** Marks a key that is derived already. A chat's key has hex digits alone. */
const DERIVED = "file:";

/** For a message that waits with its file: found in a backup, the chat's key would open the whole chat. */
export async function deriveFileKey(key: string, salt: string): Promise<string> {
  const material = await crypto.subtle.importKey("raw", utf8ToBytes(key), "HKDF", false, [
    "deriveBits",
  ]);
  const [saltBytes, info] = [utf8ToBytes(salt), utf8ToBytes(PURPOSE)];
  const derivation = { name: "HKDF", hash: "SHA-256", salt: saltBytes, info };
  const bits = await crypto.subtle.deriveBits(derivation, material, KEY_BITS);
  return DERIVED + toHex(new Uint8Array(bits));
}

/** `key` is the chat's, or the file's own. */
export async function importFileKey(
  key: string,
  salt: string,
  use: "encrypt" | "decrypt",
): Promise<CryptoKey> {
  if (!key || !salt) throw new Error("A file needs a key and a salt");
  const own = key.startsWith(DERIVED) ? key : await deriveFileKey(key, salt);
  const raw = fromHex(own.slice(DERIVED.length));
  return crypto.subtle.importKey("raw", raw, "AES-GCM", false, [use]);
}
