import { backupPrefs } from "@/core/prefs/backupPrefs";

/** When the person last restored, on this phone, what another had stored, or gave it up. */
export const lastDecisionOn = (account: string): number =>
  Math.max(backupPrefs.restoredAt.of(account).get(), backupPrefs.givenUpAt.of(account).get());

/**
 * Another phone made the stored backup, and the person has neither restored it nor given it up. Until
 * then nothing may take its place.
 */
export const isBackupOfAnotherPhone = (account: string): boolean =>
  backupPrefs.othersBackupAt.of(account).get() > lastDecisionOn(account);
