import { ifTechSupportWithLimitedActions, isSpecialNumber } from "@/core/helpers/people";
import { device } from "@/device";
import { ExpectedError } from "@/wire/expected";
import { splitTrailingKey } from "@/wire/socket/codec";

export class CipherError extends ExpectedError {
  override readonly name = "CipherError";
}

/** 64 hex digits; missing or empty while none is agreed. */
type Key = string | null | undefined;

/** Rejects without a key: nothing that the server could read ever passes for encrypted. */
export async function encryptMessage({
  message,
  secretKey,
}: {
  message: string;
  secretKey: Key;
}): Promise<string> {
  if (!secretKey) throw new CipherError("No key has been agreed");
  const reply = await device.ciphers.encryptText(secretKey, message);
  if (reply.status === "error") throw new CipherError(reply.data);
  return reply.data;
}

interface Lot {
  payloads: string[];
  texts: Promise<(string | null)[]>;
}

/** Texts to decrypt that were asked for in one turn, by key: a backlog comes in hundreds, which open together. */
const lots = new Map<string, Lot>();

function openLot(key: string): Lot {
  const payloads: string[] = [];
  const texts = Promise.resolve().then(() => {
    lots.delete(key);
    return device.ciphers.decryptTexts(key, payloads);
  });
  const lot = { payloads, texts };
  lots.set(key, lot);
  return lot;
}

/** Null when the key is missing or doesn't fit. */
export async function generateDecryptedMessage(payload: string, key: Key): Promise<string | null> {
  if (!key) return null;
  const { payloads, texts } = lots.get(key) ?? openLot(key);
  const place = payloads.push(payload) - 1;
  return (await texts)[place] ?? null;
}

/** The official accounts write and read in the clear. */
function isExemptFromEncryption(userNumber: string): boolean {
  return isSpecialNumber(userNumber) && !ifTechSupportWithLimitedActions(userNumber);
}

/** What `userNumber` sent, or null when the key is missing or doesn't fit. */
export async function decryptMessage({
  payload,
  secretKey,
  userNumber,
}: {
  payload: string;
  secretKey: Key;
  userNumber: string;
}): Promise<string | null> {
  return isExemptFromEncryption(userNumber)
    ? payload
    : generateDecryptedMessage(payload, secretKey);
}

/** Anybody can read and forge this form. It is for the transport layer, never for content. */
export async function decryptWithTrailingKey(payload: string): Promise<string | null> {
  try {
    const { ciphertext, key } = splitTrailingKey(payload);
    return await generateDecryptedMessage(ciphertext, key);
  } catch {
    return null;
  }
}
