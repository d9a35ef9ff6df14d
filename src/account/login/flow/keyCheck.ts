import { apiService } from "@/api";
import type { Corvel } from "@/core/corvel";
import { globalState } from "@/core/globalState";
import { prefs } from "@/core/prefs";
import { dbService } from "@/db";
import type { KeyPair } from "@/device";
import { resetFriendsSyncStateForUser } from "@/messaging/friends/lists";
import { agreeFriendKeys } from "@/messaging/keys/rotation";
import { cryptoService } from "@/transport";

export interface KeySource extends KeyPair {
  isNew: boolean;
}

/** The stored pair serves only if it is whole and the one that friends are given by the server. */
export const hasKeys = (row: Corvel | null, serverKey: string): boolean =>
  Boolean(row?.privateKey) && row?.publicKey === serverKey;

/** The account's key as this device has it, or an empty text: the server may take it for one that still has its data. */
export async function heldKey(userNumber: string): Promise<string> {
  // A kill may have cut the removal short.
  if (prefs.REMOVAL_OWED.of(userNumber).get()) return "";
  const row = await dbService.getUserByYarvoNumber(userNumber);
  return (row?.privateKey && row.publicKey) || "";
}

export async function checkKeys(row: Corvel | null, serverKey: string): Promise<KeySource> {
  if (row?.privateKey && hasKeys(row, serverKey)) {
    return { privateKey: row.privateKey, publicKey: serverKey, isNew: false };
  }
  const { privateKey, publicKey } = await cryptoService.getUserKeys();
  return { privateKey, publicKey, isNew: true };
}

/** Brings the server, and the friends that an earlier session left here, in line with a new pair. */
export async function spreadNewKey(account: string, publicKey: string): Promise<void> {
  globalState.emitGroupKeyChange = true;
  // The account was used elsewhere, so the friend list may have changed as well.
  resetFriendsSyncStateForUser(account);
  await agreeFriendKeys(account);
  await apiService.onKeyChange(publicKey);
}
