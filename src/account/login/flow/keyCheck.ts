import { apiService } from "@/api";
import type { Corvel } from "@/core/corvel";
import { globalState } from "@/core/globalState";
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
