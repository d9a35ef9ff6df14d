import * as z from "zod/mini";
import { prefService } from "@/core/prefs";
import { device } from "@/device";
import type { KeyPair } from "@/device/types";
import { parseJson } from "@/wire/json";
import { checked } from "@/wire/socket/shapes";

const keyPairShape = z.object({ privateKey: z.string(), publicKey: z.string() });

type OwnedKeyPair = KeyPair & { userNumber: string };

const currentName = (userNumber: string) => `Yarvo_${userNumber}_keypair`;
const oldName = (userNumber: string) => `old_${currentName(userNumber)}`;
const deviceName = (userNumber: string) => `${currentName(userNumber)}_device`;

/** Null when nothing is stored; rejects when what is stored is no key pair. */
export async function readKeyPair(name: string): Promise<KeyPair | null> {
  const stored = await prefService.getInternetCredentialsForServer(name);
  if (!stored) return null;
  // A parser's own error would quote the text, which holds a private key.
  const pair = checked(keyPairShape, parseJson(stored));
  if (!pair) throw new Error("The stored key pair is damaged");
  return pair;
}

export function writeKeyPair(name: string, { privateKey, publicKey }: KeyPair): Promise<void> {
  const text = JSON.stringify({ privateKey, publicKey });
  return prefService.setInternetCredentialsForServer(name, text);
}

export const getUserKeys = (userNumber: string) => readKeyPair(currentName(userNumber));

export const setUserKeys = (pair: OwnedKeyPair) => writeKeyPair(currentName(pair.userNumber), pair);

/** The pair before the last change, which still opens the group keys that were wrapped for it. */
export const getOldUserKeys = (userNumber: string) => readKeyPair(oldName(userNumber));

export const setOldUserKeys = (userNumber: string, pair: KeyPair) =>
  writeKeyPair(oldName(userNumber), pair);

export const setDeviceUserKeys = (pair: OwnedKeyPair) =>
  writeKeyPair(deviceName(pair.userNumber), pair);

export async function deleteKeyPairs(userNumber: string): Promise<void> {
  for (const nameOf of [currentName, oldName, deviceName]) {
    await device.credentials.deleteInternetCredentialsForServer(nameOf(userNumber));
  }
}
