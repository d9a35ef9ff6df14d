/*
 * Reads an account's two backup keys as this phone has them stored; backupAccount settles whose
 * they are.
 */
import { backupSecrets } from "@/core/prefs/backupPrefs";
import { backupAccount } from "../account";
import { isHexKey } from "./blobs";

/** 64 hex digits, or the empty text. */
export function getBackupSecretKey(account?: string): string {
  const key = backupSecrets.secretKey.of(backupAccount(account)).get();
  // A malformed stored value counts as no key.
  return isHexKey(key) ? key : "";
}

export const getBackupMasterKey = (account?: string): string =>
  backupSecrets.masterKey.of(backupAccount(account)).get();
