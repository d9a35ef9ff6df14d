import { corvelService } from "@/core/corvel";
import { ownPin } from "@/services/security/ownPin";
import { cryptoService } from "@/transport";
import { toHex, utf8ToBytes } from "@/wire/bytes";
import { createHash } from "@/wire/digest";

/** A fifth of a second on a laptop. There are only so many PINs, and each try is to take as long. */
const ROUNDS = 600_000;

/** The empty text when this phone doesn't know the PIN, or somebody else is signed in. */
const pinOf = (account: string) => (corvelService.get().userNumber === account ? ownPin() : "");

export async function deriveSlowly(pin: string, account: string): Promise<string> {
  const secret = await crypto.subtle.importKey("raw", utf8ToBytes(pin), "PBKDF2", false, [
    "deriveBits",
  ]);
  const salt = utf8ToBytes(`backup_${account}`);
  const way = { name: "PBKDF2", hash: "SHA-256", salt, iterations: ROUNDS };
  return toHex(new Uint8Array(await crypto.subtle.deriveBits(way, secret, 256)));
}

/** Keys made from PINs, each kept only as long as the record's digits that it was made from. */
const derived = new WeakMap<object, Promise<string>>();

/** From the PIN. The empty text when this phone doesn't know it, or somebody else is signed in. */
export async function generateBackupMasterKey(account: string): Promise<string> {
  const { digitPin } = corvelService.get();
  const pin = pinOf(account);
  if (!digitPin || !pin) return "";
  const key = derived.get(digitPin) ?? deriveSlowly(pin, account);
  derived.set(digitPin, key);
  return key;
}

/** What older releases wrapped the key under. */
export async function olderBackupMasterKey(account: string): Promise<string> {
  const pin = pinOf(account);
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
