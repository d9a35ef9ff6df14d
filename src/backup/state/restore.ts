/** How far an account's restore is, and why the last one failed. */
import { backupPrefs } from "@/core/prefs/backupPrefs";
import { backupAccount } from "../account";
import { isBackupUndecided } from "../decision";
import { qlog } from "../log";
import { RestoreOfferStore } from "./offerStore";

export type RestoreState = "" | "fetching" | "db" | "media" | "complete";

export interface RestoreSource {
  kind: "cloud" | "vemmo";
  /** The folder of a backup from the companion app. */
  dir: string;
}

const stateOf = (account?: string): string =>
  backupPrefs.restoreState.of(backupAccount(account)).get();

let active: string | null = null;

/**
 * The account whose rows are being merged. The number isn't stored, so a killed app finds no merge
 * to take up.
 */
export function setRestoreActive(account: string | null): void {
  active = account;
}

/** The database is being restored. */
export function isDbRestoreInFlight(account?: string): boolean {
  return ["fetching", "db"].includes(stateOf(account)) || active === backupAccount(account);
}

export const isMediaRestorePending = (account?: string): boolean => stateOf(account) === "media";

export const isRestoreInFlight = (account?: string): boolean =>
  isDbRestoreInFlight(account) || isMediaRestorePending(account);

/** Not once something is stored that the person has yet to decide about. */
export function isDbRestoreDone(account?: string): boolean {
  const isDone = ["media", "complete"].includes(stateOf(account));
  return isDone && !isBackupUndecided(backupAccount(account));
}

/** What is still owed comes by itself, so there is nothing to offer. */
export const areOnlyFilesOwed = (account?: string): boolean =>
  isMediaRestorePending(account) && isDbRestoreDone(account);

/** Resolves once a killed app would find the state, or the phone has been found full. */
export async function setRestoreState(account: string, state: RestoreState): Promise<void> {
  // What can't be stored stays in memory, and the notice about a full disk learns of it there.
  const stored = Promise.allSettled([backupPrefs.restoreState.of(account).save(state)]);
  qlog("restore: state ->", state || "(cleared)");
  if (isDbRestoreDone(account) && RestoreOfferStore.getPending(account)) {
    qlog("restore: the offer is answered — dropping the pending handoff");
    RestoreOfferStore.forget(account);
  }
  await stored;
}

/**
 * After a restore has ended: one that has failed is not taken up again, or a killed one would hold the offer's page without
 * a line. The merge is one commit, so nothing is left half done.
 */
export async function clearFailedRestore(account: string): Promise<void> {
  if (isDbRestoreInFlight(account) && active !== account) await setRestoreState(account, "");
}

export function getRestoreSource(account?: string): RestoreSource {
  const user = backupAccount(account);
  return {
    kind: backupPrefs.restoreSource.of(user).get() === "vemmo" ? "vemmo" : "cloud",
    dir: backupPrefs.restoreSourceDir.of(user).get(),
  };
}

export async function setRestoreSource(
  account: string,
  kind: RestoreSource["kind"],
  dir = "",
): Promise<void> {
  await Promise.allSettled([
    backupPrefs.restoreSource.of(account).save(kind),
    backupPrefs.restoreSourceDir.of(account).save(dir),
  ]);
}
