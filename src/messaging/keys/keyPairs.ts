import * as z from "zod/mini";
import { corvelService } from "@/core/corvel";
import { secrets } from "@/core/prefs";
import type { KeyPair } from "@/device/types";
import { cryptoService } from "@/transport";
import type { FriendRecord } from "@/wire/records/friend";
import { checked } from "@/wire/socket/shapes";
import { assertSignedIn } from "../friends/store";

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

/**
 * The private keys that others may have sealed for, the likeliest first: a change of the account's own
 * pair reaches the server before this phone has finished it, and leaves what was sealed for the old one.
 */
export async function ownPrivateKeys(account: string): Promise<string[]> {
  const current = corvelService.get().privateKey ?? "";
  assertSignedIn(account);
  const others = await Promise.all([
    readKeyPair(secrets.pendingKeypair.of(account)),
    getOldUserKeys(account),
  ]);
  return [current, ...others.map((pair) => pair?.privateKey ?? "")].filter(Boolean);
}

/** What a friend seals under who doesn't know of the account's present pair yet, or knows it before this phone does. */
export async function otherOwnSecrets(
  { publicKey: otherUserPublicKey }: FriendRecord,
  account: string,
): Promise<string[]> {
  const [, ...others] = await ownPrivateKeys(account);
  const agreed = others.map((myPrivateKey) =>
    cryptoService.getSharedSecretKey({ myPrivateKey, otherUserPublicKey }),
  );
  return (await Promise.all(agreed)).filter(Boolean);
}
