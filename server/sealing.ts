import type { KeyObject } from "node:crypto";
import { createCipheriv, createDecipheriv, randomBytes } from "node:crypto";

const CIPHER = "aes-256-gcm";
const IV_BYTES = 16;
const TAG_BYTES = 16;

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

/** Seals a long text that comes in pieces, between which others can be served. */
export function createSeal(key: KeyObject) {
  const iv = nextIv();
  const cipher = createCipheriv(CIPHER, key, iv);
  let sealed = "";
  let rest = iv;

  /** Three bytes make four characters, so what is left of them waits for the next piece. */
  function write(bytes: Buffer): void {
    const all = Buffer.concat([rest, bytes]);
    const end = all.length - (all.length % 3);
    sealed += all.toString("base64", 0, end);
    rest = all.subarray(end);
  }

  return {
    add: (text: string) => write(cipher.update(text, "utf8")),
    end(): string {
      write(Buffer.concat([cipher.final(), cipher.getAuthTag()]));
      return sealed + rest.toString("base64");
    },
  };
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
