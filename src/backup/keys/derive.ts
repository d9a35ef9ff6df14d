import { corvelService } from "@/core/corvel";
import { ownPin } from "@/services/security/ownPin";
import { cryptoService } from "@/transport";
import { createHash } from "@/wire/digest";

/** From the PIN. The empty text when this phone doesn't know it, or somebody else is signed in. */
export async function generateBackupMasterKey(account: string): Promise<string> {
  const pin = corvelService.get().userNumber === account ? ownPin() : "";
  return pin && createHash(`${pin}_${account}`);
}

/**
 * A new secret key, from the signed-in account's own key pair. That pair changes with the phone, and
 * the backup's key must not: never take it in place of one that has been wrapped.
 */
export async function generateBackupSecretKey(): Promise<string> {
  const { privateKey, publicKey } = corvelService.get();
  const secret = await cryptoService.getSharedSecretKey({
    myPrivateKey: privateKey,
    otherUserPublicKey: publicKey,
  });
  return secret && createHash(secret);
}
