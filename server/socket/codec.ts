import type { KeyObject } from "node:crypto";
import { createCipheriv, createDecipheriv, createSecretKey, hash, randomBytes } from "node:crypto";
import { transportWord } from "@/wire/digest";
import { OFFICIAL_NUMBERS } from "@/wire/numbers";
import { type SocketTransportPayload, unwrapPayload, wrapPayload } from "@/wire/socket/codec";
import { refuse } from "../refusal";

const CIPHER = "aes-256-gcm";
const IV_BYTES = 16;
const TAG_BYTES = 16;
const KEY_BYTES = 32;

/** The `{type, data}` in which payloads travel. Synchronous, so that events keep their order. */
export interface Codec {
  wrap(value: unknown): SocketTransportPayload;
  /** Refuses what can't be read. What came without the wrapping passes as it is. */
  unwrap(argument: unknown): unknown;
}

/** Random bytes cost about the same in any number, so they are drawn for many payloads at once. */
let unusedIvs: Buffer = Buffer.alloc(0);

function nextIv(): Buffer {
  if (unusedIvs.length === 0) unusedIvs = randomBytes(256 * IV_BYTES);
  const iv = unusedIvs.subarray(0, IV_BYTES);
  unusedIvs = unusedIvs.subarray(IV_BYTES);
  return iv;
}

/** As phones seal text too: the IV, the ciphertext, the tag, in Base64. */
export function seal(key: KeyObject, text: string): string {
  const iv = nextIv();
  const cipher = createCipheriv(CIPHER, key, iv);
  const parts = [iv, cipher.update(text, "utf8"), cipher.final(), cipher.getAuthTag()];
  return Buffer.concat(parts).toString("base64");
}

export function open(key: KeyObject | Buffer, sealed: Buffer): string | null {
  try {
    const cipher = createDecipheriv(CIPHER, key, sealed.subarray(0, IV_BYTES), {
      authTagLength: TAG_BYTES,
    });
    cipher.setAuthTag(sealed.subarray(-TAG_BYTES));
    const body = sealed.subarray(IV_BYTES, -TAG_BYTES);
    return Buffer.concat([cipher.update(body), cipher.final()]).toString();
  } catch {
    return null;
  }
}

export function createCodec(account: string): Codec {
  const key = createSecretKey(hash("sha256", transportWord(account)), "hex");
  // An official account's app decrypts nothing.
  const readsPlain = Object.values<string>(OFFICIAL_NUMBERS).includes(account);

  function decrypt(data: string): string {
    const bytes = Buffer.from(data, "base64");
    // An app that hasn't derived its key yet takes a random one and appends it.
    const text =
      open(key, bytes) ?? open(bytes.subarray(-KEY_BYTES), bytes.subarray(0, -KEY_BYTES));
    return text ?? refuse("invalid_request", { message: "The event can't be decrypted." });
  }

  return {
    wrap: (value) => wrapPayload(value, (text) => (readsPlain ? text : seal(key, text))),

    unwrap(argument) {
      const payload = unwrapPayload(argument);
      if (!payload) return argument;
      if ("value" in payload) return payload.value;
      const text = decrypt(payload.ciphertext);
      try {
        return payload.read(text);
      } catch {
        return refuse("invalid_request", { message: "The event isn't JSON." });
      }
    },
  };
}
