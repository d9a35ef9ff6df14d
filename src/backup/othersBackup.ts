import { backupPrefs } from "@/core/prefs/backupPrefs";

/** When the person last restored, on this phone, what another had stored, or gave it up. */
export const lastDecisionOn = (account: string): number =>
  Math.max(backupPrefs.restoredAt.of(account).get(), backupPrefs.givenUpAt.of(account).get());

/**
 * The one question before anything takes the stored backup's place, and before it is offered. Another phone made it, or this
 * one before it lost what is in there, and the person has neither restored it nor given it up.
 */
export const isBackupOfAnotherPhone = (account: string): boolean =>
  backupPrefs.othersBackupAt.of(account).get() > lastDecisionOn(account);
