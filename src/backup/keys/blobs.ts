/** The backup's secret key, wrapped so that only a PIN or a recovery phrase opens it. */
import { device } from "@/device";
import { isHexKey } from "../secretKey";

export interface BackupKeyBlobs {
  /** Opens with the key that is made from the PIN. */
  password: string;
  /** Opens with the key that is made from the recovery phrase. */
  phrase: string;
}

// Every stored backup depends on these two.
const KEY_ENVELOPE_PREFIX = "ybkey:";
const KEY_ENVELOPE_SUFFIX = ":ybkend";
const ENVELOPE = new RegExp(`^${KEY_ENVELOPE_PREFIX}([0-9a-f]{64})${KEY_ENVELOPE_SUFFIX}$`);

/** The empty text when either is no key. */
export async function wrapSecretKey(wrappingKey: string, secretKey: string): Promise<string> {
  if (!isHexKey(wrappingKey) || !isHexKey(secretKey)) return "";
  const envelope = `${KEY_ENVELOPE_PREFIX}${secretKey}${KEY_ENVELOPE_SUFFIX}`;
  const reply = await device.ciphers.encryptText(wrappingKey, envelope);
  return reply.status === "ok" ? reply.data : "";
}

/** The empty text for a wrong key, which can't be told from a damaged blob. */
export async function unwrapSecretKey(wrappingKey: string, blob: string): Promise<string> {
  if (!isHexKey(wrappingKey) || !blob) return "";
  const reply = await device.ciphers.decryptText(wrappingKey, blob);
  return (reply.status === "ok" && ENVELOPE.exec(reply.data)?.[1]) || "";
}
