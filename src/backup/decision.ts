import { backupPrefs } from "@/core/prefs/backupPrefs";

/** When the person last restored, on this phone, what another had stored, or gave it up. */
export const lastDecisionOn = (account: string): number =>
  Math.max(backupPrefs.restoredAt.of(account).get(), backupPrefs.givenUpAt.of(account).get());

/**
 * Whether the person has neither restored the stored backup nor given it up, though another phone made it, or this one
 * before it lost what is in there. The one question before anything takes its place, and before it is offered.
 */
export const isBackupUndecided = (account: string): boolean =>
  backupPrefs.othersBackupAt.of(account).get() > lastDecisionOn(account);
