import * as z from "zod/mini";
import { secrets } from "@/core/prefs";
import type { KeyPair } from "@/device/types";
import { checked } from "@/wire/socket/shapes";

const keyPairShape = z.object({ privateKey: z.string(), publicKey: z.string() });

export type OwnedKeyPair = KeyPair & { userNumber: string };

export type StoredKeyPair = ReturnType<typeof secrets.keypair.of>;

/** Null when nothing is stored; rejects when what is stored is no key pair. */
export async function readKeyPair(entry: StoredKeyPair): Promise<KeyPair | null> {
  if (!entry.isStored()) return null;
  const pair = checked(keyPairShape, entry.get());
  if (!pair) throw new Error("The stored key pair is damaged");
  return pair;
}

export function writeKeyPair(
  entry: StoredKeyPair,
  { privateKey, publicKey }: KeyPair,
): Promise<void> {
  return entry.save({ privateKey, publicKey });
}

export const getUserKeys = (userNumber: string) => readKeyPair(secrets.keypair.of(userNumber));

export const setUserKeys = (pair: OwnedKeyPair) =>
  writeKeyPair(secrets.keypair.of(pair.userNumber), pair);

/** The pair before the last change, which still opens the group keys that were wrapped for it. */
export const getOldUserKeys = (userNumber: string) =>
  readKeyPair(secrets.oldKeypair.of(userNumber));

export const setOldUserKeys = (userNumber: string, pair: KeyPair) =>
  writeKeyPair(secrets.oldKeypair.of(userNumber), pair);

export async function deleteKeyPairs(userNumber: string): Promise<void> {
  for (const pair of [secrets.keypair, secrets.oldKeypair, secrets.deviceKeypair]) {
    await pair.of(userNumber).remove();
  }
}
