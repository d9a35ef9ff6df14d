import * as z from "zod/mini";
import { unseal } from "@/device/shared/ciphers";
import { concatBytes, fromBase64, fromHex, toBase64, utf8ToBytes } from "@/wire/bytes";
import { parseJson, recordFrom } from "@/wire/json";

const decryptRequest = z.object({ message: z.string(), secret: z.string().check(z.length(64)) });
const encryptRequest = z.extend(decryptRequest, { iv: z.string() });

const importKey = (hex: string, use: KeyUsage) =>
  crypto.subtle.importKey("raw", fromHex(hex), "AES-GCM", false, [use]);

/** By reply channel. A sealed text is Base64 of the IV, the ciphertext and the tag. */
const JOBS = {
  async encryptionThread(request: unknown): Promise<string> {
    const { message, secret, iv } = encryptRequest.parse(request);
    const cipher = { name: "AES-GCM", iv: fromBase64(iv) };
    const key = await importKey(secret, "encrypt");
    const sealed = await crypto.subtle.encrypt(cipher, key, utf8ToBytes(message));
    return toBase64(concatBytes(cipher.iv, new Uint8Array(sealed)));
  },

  async decryptionThread(request: unknown): Promise<string> {
    const { message, secret } = decryptRequest.parse(request);
    return unseal(await importKey(secret, "decrypt"), fromBase64(message));
  },
};

export type CipherChannel = keyof typeof JOBS;

/** JSON text of `{id, data}`, where `data` is `{err}` on failure. Null when the request isn't JSON. */
export async function answerCipherRequest(
  channel: CipherChannel,
  requestText: string,
): Promise<string | null> {
  const request = parseJson(requestText);
  if (request === undefined) return null;
  const data = await JOBS[channel](request).catch((error: unknown) => ({ err: String(error) }));
  return JSON.stringify({ id: recordFrom(request).id, data });
}
