/*
 * Puts Web Crypto behind the `Ciphers` interface, with binary values crossing it as strings. The
 * AES key comes in as hex, while `generateSecret` gives its result as base64, so the one can't be
 * passed on as the other unconverted. Single texts go through `withKey`, which turns a failure
 * into an error reply; `decryptTexts` imports the key once for the whole list and answers null
 * where a text can't be opened.
 */
import {
  bytesToUtf8,
  concatBytes,
  fromBase64,
  fromHex,
  toBase64,
  toHex,
  utf8ToBytes,
} from "@/wire/bytes";
import { CURVE_NAME, publicKeyOf } from "@/wire/keys";
import type { CipherReply, Ciphers } from "../types";

const CURVE = { name: "ECDH", namedCurve: CURVE_NAME };
const KEY_BYTES = 32;
/**
 * `unseal` splits at this same offset, so another length would make texts that are already sealed
 * unreadable.
 */
const IV_BYTES = 16;
/** The most that `getRandomValues` fills in one call. */
const RANDOM_SLICE = 65_536;

export function randomBytes(count: number): Uint8Array<ArrayBuffer> {
  const bytes = new Uint8Array(count);
  // 70,000 bytes take two rounds, of 65,536 and 4,464, as `subarray` stops at the end of the
  // array. It is a view, so the noise lands in `bytes` itself.
  for (let start = 0; start < count; start += RANDOM_SLICE) {
    crypto.getRandomValues(bytes.subarray(start, start + RANDOM_SLICE));
  }
  return bytes;
}

/** AES-GCM: a fresh IV, the ciphertext, the tag. */
export async function seal(key: CryptoKey, text: string): Promise<Uint8Array<ArrayBuffer>> {
  const iv = randomBytes(IV_BYTES);
  const sealed = await crypto.subtle.encrypt({ name: "AES-GCM", iv }, key, utf8ToBytes(text));
  return concatBytes(iv, new Uint8Array(sealed));
}

export async function unseal(key: CryptoKey, sealed: Uint8Array<ArrayBuffer>): Promise<string> {
  const cipher = { name: "AES-GCM", iv: sealed.subarray(0, IV_BYTES) };
  return bytesToUtf8(await crypto.subtle.decrypt(cipher, key, sealed.subarray(IV_BYTES)));
}

async function importKey(hex: string): Promise<CryptoKey> {
  const raw = fromHex(hex);
  // Web Crypto would take a shorter one.
  if (raw.length !== KEY_BYTES) throw new RangeError("The key is not 256 bits long");
  return crypto.subtle.importKey("raw", raw, "AES-GCM", false, ["encrypt", "decrypt"]);
}

async function withKey(
  hex: string,
  use: (key: CryptoKey) => Promise<string>,
): Promise<CipherReply> {
  // A malformed key and a failed decryption end in the same reply. The `await` before `use`
  // matters: without it, a rejection would slip past the `catch`.
  try {
    return { status: "ok", data: await use(await importKey(hex)) };
  } catch {
    return { status: "error", data: "The key does not fit the text" };
  }
}

/** WebCrypto does its work off the script thread, so these need no worker of their own. */
export const createCiphers = (): Ciphers => ({
  async createHash(text) {
    return toHex(new Uint8Array(await crypto.subtle.digest("SHA-256", utf8ToBytes(text))));
  },

  async createKeyPair() {
    // The pair has to be extractable, or the export of the private key below would be refused.
    const pair = await crypto.subtle.generateKey(CURVE, true, ["deriveBits"]);
    const point = await crypto.subtle.exportKey("raw", pair.publicKey);
    const secret = await crypto.subtle.exportKey("pkcs8", pair.privateKey);
    return {
      publicKey: publicKeyOf(new Uint8Array(point)),
      privateKey: toBase64(new Uint8Array(secret)),
    };
  },

  async generateSecret(privateKey, peerPoint) {
    const { subtle } = crypto;
    const mine = await subtle.importKey("pkcs8", fromBase64(privateKey), CURVE, false, [
      "deriveBits",
    ]);
    // A public ECDH key takes no usages; Web Crypto rejects the import if one is given.
    const theirs = await subtle.importKey("raw", fromBase64(peerPoint), CURVE, false, []);
    const bits = await subtle.deriveBits({ name: "ECDH", public: theirs }, mine, KEY_BYTES * 8);
    return toBase64(new Uint8Array(bits));
  },

  encryptText: (hex, text) => withKey(hex, async (key) => toBase64(await seal(key, text))),
  decryptText: (hex, sealed) => withKey(hex, (key) => unseal(key, fromBase64(sealed))),
  async decryptTexts(hex, sealed) {
    // With an unusable key each text yields null, and the call itself doesn't reject.
    const key = await importKey(hex).catch(() => null);
    // Being async, this turns even a synchronous throw from decoding into a rejection, so one bad
    // text costs only its own place in the list.
    const open = async (text: string) => key && unseal(key, fromBase64(text));
    return Promise.all(sealed.map((text) => open(text).catch(() => null)));
  },
  generateRandomBytes: async (count) => toBase64(randomBytes(count)),
});
