/*
 * Encrypts and decrypts single texts under keys that the caller supplies, with decryptData as the
 * callback form of decryptMessage.
 */
import { inBackground } from "@/core/debugLog";
import { encryptForGroup } from "@/messaging/send/toGroups";
import { cryptoService } from "@/transport";

export const getOneTimeUseKeys = cryptoService.getUserKeys;

/** Empty without a secret, as after an agreement that failed. */
export async function encryptKey(key: string, secret: string): Promise<string> {
  return secret ? encryptForGroup(key, secret) : "";
}

/** Null when the key doesn't fit. */
export function decryptMessage(payload: string, key: string): Promise<string | null> {
  return cryptoService.generateDecryptedMessage(payload, key);
}

export function decryptData(request: {
  payload: string;
  secretKey: string;
  callback(text: string | null): void;
}): void {
  const decrypted = decryptMessage(request.payload, request.secretKey);
  // The caller gets control back before the text is there. A rejection, or an error thrown by the
  // callback, ends in this promise and never reaches him.
  inBackground(
    "Decrypting",
    decrypted.then((text) => request.callback(text)),
  );
}
