/*
 * Reads an account's two backup keys from the stored secrets; the secret key alone is checked for
 * its form before it is handed out.
 */
import { backupSecrets } from "@/core/prefs/backupPrefs";
import { backupAccount } from "./account";

export const isHexKey = (text: string): boolean => /^[0-9a-f]{64}$/.test(text);

/** 64 hex digits, or the empty text. */
export function getBackupSecretKey(account?: string): string {
  const key = backupSecrets.secretKey.of(backupAccount(account)).get();
  return isHexKey(key) ? key : "";
}

export const getBackupMasterKey = (account?: string): string =>
  backupSecrets.masterKey.of(backupAccount(account)).get();
