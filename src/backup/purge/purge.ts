/** Removes an account's backup from the server. What fails is tried again later. */
import { inBackground, tolerate } from "@/core/debugLog";
import { prefs } from "@/core/prefs";
import { backupPrefs } from "@/core/prefs/backupPrefs";
import { getAccurateTime } from "@/core/time/clock";
import { wasDue } from "@/services/retention/wasDue";
import { backupAccount } from "../account";
import {
  ensureBucketSession,
  getBackupBucketFolder,
  getBucketCredentials,
  isUsable,
} from "../bucket/session";
import { lastDecisionOn } from "../decision";
import { resetBackupDataKeepingSettings } from "../journal/backedUp";
import { fetchBackupSettings } from "../keys/serverSettings";
import { qlog } from "../log";
import { stopBackupMediaQueue } from "../media/queue";
import { deletionInTurn } from "../media/retention";
import { askWhetherHeld } from "../state/heldForPin";
import { RestoreOfferStore } from "../state/offerStore";
import {
  cancelPendingPurge,
  isPurgeOwed,
  MOST_ATTEMPTS,
  type PendingPurge,
  type Purge,
  pendingPurgeOf,
  putOff,
  readPending,
} from "../state/pendingPurges";
import { endForPurge } from "../state/untilPurged";
import { deleteObjects, emptyFolder, folderOf } from "./folder";
import { clearBackupState, deleteLocalBackupFiles, reEnableIfKeyed } from "./local";

export interface PurgeOptions {
  keepSettings?: boolean;
  /** The stored one unless it is given. */
  folder?: string | undefined;
  /** With the settings kept, backup is on again afterwards if the phone holds its key. */
  reEnable?: boolean;
  /**
   * Only this phone gives the account up. Another phone may have the account, and a backup of it,
   * by now.
   */
  sparesOthers?: boolean | undefined;
  dueFrom?: number | undefined;
}

const deletionsEnded = (account: string) => deletionInTurn(account, async () => {});

async function forget({ quon, keepSettings, reEnable }: Purge, isOver: boolean): Promise<void> {
  if (keepSettings) {
    RestoreOfferStore.forget(quon);
    await resetBackupDataKeepingSettings(quon);
    if (reEnable) reEnableIfKeyed(quon);
  } else await clearBackupState(quon);
  const deleteFiles = () =>
    deleteLocalBackupFiles(quon, { selfTest: !keepSettings, deleteManifest: isOver });
  // Another deletion may be going by the manifest.
  await (isOver ? deletionInTurn(quon, deleteFiles) : deleteFiles());
}

/** Another phone may have stored a backup that this one has never looked for. */
const canHaveBackup = (purge: Purge): boolean =>
  folderOf(purge) !== "" || (purge.keepSettings && purge.quon === backupAccount());

/**
 * Without a line, a clock that was set ahead brings on a self-destruct, as does a phone whose data was put back to an
 * earlier state. The server knows the time and the last use, and its backup stays then. Undefined while it can't be asked.
 */
async function isBeforeItsTime({ quon, dueFrom }: Purge): Promise<boolean | undefined> {
  if (dueFrom === 0) return false;
  const isDue = await wasDue(quon, dueFrom);
  return isDue === undefined ? undefined : !isDue;
}

/** Also while the server hasn't said whether the PIN was changed. */
const isHeld = ({ quon }: Purge): Promise<boolean> =>
  tolerate("Asking about the PIN", askWhetherHeld(quon), true);

/**
 * Whoever knows only a former PIN may have asked for the purge, and then signed out: only a signed-in account can say. A
 * self-destruct is nobody's doing, and an account that was closed has no other PIN.
 */
const isForFormerPin = async (purge: Purge): Promise<boolean> =>
  purge.keepSettings && purge.dueFrom === 0 && isHeld(purge);

const mayBegin = async (purge: Purge): Promise<boolean> =>
  !(await isForFormerPin(purge)) && (await isBeforeItsTime(purge)) === false;

async function run(purge: Purge, reason: string, mayGo = async () => true): Promise<boolean> {
  const { quon, keepSettings, attempts } = purge;
  qlog("purge: START for", quon, "—", reason, { keepSettings, attempts });
  backupPrefs.givenUpAt.of(quon).set(purge.at);
  backupPrefs.enabled.of(quon).set(false);
  // Else the next look after the backup would take up a restore that a kill had cut short.
  backupPrefs.restoreState.of(quon).remove();
  const isNeeded = canHaveBackup(purge);
  // Noted before anything else is waited for: a killed app takes the purge up again, and nothing is
  // stored meanwhile.
  if (isNeeded) await tolerate("Noting a purge", putOff(purge));
  await stopBackupMediaQueue(quon);
  if (!isNeeded) {
    await forget(purge, true);
    return true;
  }
  if (quon === backupAccount()) await ensureBucketSession(`purge(${reason})`, quon);
  // A repeated one has asked by now.
  const isTried = await mayGo();
  // A new backup has ended the purge, and would go with the old one.
  if (!isPurgeOwed(quon)) return true;
  if (!isTried) await tolerate("Noting a purge", putOff({ ...purge, attempts: attempts - 1 }));
  const isGone = isTried && (await emptyFolder(purge));
  const isOver = isGone || attempts >= MOST_ATTEMPTS;
  if (isOver || keepSettings) await forget(purge, isOver);
  // The purge is repeated only if the account signs in again, which may never happen, so its files
  // on this phone go now. An account that has signed in again has new files.
  else if (quon !== backupAccount()) {
    await deleteLocalBackupFiles(quon, { selfTest: true, deleteManifest: false });
  }
  if (isOver) cancelPendingPurge(quon, isGone ? "done" : "given up");
  return isGone;
}

/** Up to when what another phone has stored is to go as well. */
function reachOf(account: string, sparesOthers = false): number {
  // What this phone found when it took the account over was left to it. This phone's clock may lag
  // behind that.
  const left = account === backupAccount() ? backupPrefs.othersBackupAt.of(account).get() : 0;
  return Math.max(left, sparesOthers ? lastDecisionOn(account) : getAccurateTime());
}

/** Resolves with whether nothing of the account's is left on the server. */
export async function purgeBackupForAccount(
  account: string,
  reason: string,
  { keepSettings = false, folder, reEnable = true, sparesOthers, dueFrom = 0 }: PurgeOptions = {},
): Promise<boolean> {
  if (!account) return false;
  endForPurge(account);
  const place = folder ?? getBackupBucketFolder(account) ?? "";
  const at = reachOf(account, sparesOthers);
  const purge = { quon: account, folder: place, keepSettings, reEnable, attempts: 1, at, dueFrom };
  return run(purge, reason, () => mayBegin(purge));
}

/**
 * Whether another phone's backup is newer than what was to go. This phone's own can't be: storing
 * one ends the purge.
 */
const isNewerOfAnother = ({ quon, at }: PendingPurge): boolean =>
  backupPrefs.othersBackupAt.of(quon).get() > at;

/** Whether a purge that is owed goes ahead now. While the server hasn't said so it waits, and that is no attempt. */
async function outlookOf(pending: PendingPurge): Promise<"due" | "waiting" | "over"> {
  const { quon } = pending;
  const isSignedIn = quon === backupAccount();
  // The server has yet to judge the reverse PIN that has asked for it.
  if (prefs.REVERSE_PIN_AT.of(quon).get()) return "waiting";
  if (isSignedIn && (await isHeld(pending))) return "waiting";
  const isEarly = await isBeforeItsTime(pending);
  if (isEarly === undefined) return "waiting";
  if (isSignedIn && !(await fetchBackupSettings(quon))) return "waiting";
  if (isEarly) cancelPendingPurge(quon, "its time hasn't come");
  else if (isNewerOfAnother(pending)) cancelPendingPurge(quon, "a newer backup is stored");
  // A new backup that is being stored may also have ended the purge meanwhile.
  return isPurgeOwed(quon) ? "due" : "over";
}

async function repeat({ nextAt, ...purge }: PendingPurge): Promise<void> {
  const next = { ...purge, attempts: purge.attempts + 1 };
  await tolerate("Repeating a purge", run(next, "retry after an earlier failure"));
}

/** The server lets nobody but the signed-in account in, so that another's attempts would be wasted. */
const canBeTried = ({ quon, keepSettings, dueFrom }: PendingPurge): boolean =>
  !keepSettings ||
  quon === backupAccount() ||
  (dueFrom > 0 && isUsable(getBucketCredentials(quon)));

export async function retryPendingPurges(): Promise<void> {
  const now = getAccurateTime();
  const due = readPending().filter(({ quon, nextAt }) => quon && nextAt <= now);
  for (const pending of due.filter(canBeTried)) {
    if ((await outlookOf(pending)) === "due") await repeat(pending);
  }
}

/** For a sign-in: whether the stored backup was to go. Then it goes now, and isn't to be offered. */
export async function finishPurgeOf(account: string): Promise<boolean> {
  const pending = pendingPurgeOf(account);
  const outlook = pending ? await outlookOf(pending) : "over";
  if (pending && outlook === "due") inBackground("Repeating a purge", repeat(pending));
  return outlook !== "over";
}

/** Ahead of a new backup: false while the server hasn't said whether a self-destruct was due, whose purge that would end. */
export async function areEarlyPurgesOver(account: string): Promise<boolean> {
  const pending = pendingPurgeOf(account);
  return !pending?.dueFrom || (await outlookOf(pending)) !== "waiting";
}

/**
 * Right before a backup is stored: what was to go goes now or never, since a later purge would take
 * the new backup with it. Once `purged` is aborted, the new backup itself is to go, and that purge
 * stays.
 */
export async function endPurgesOf(account: string, purged: AbortSignal): Promise<void> {
  await deletionsEnded(account);
  const pending = pendingPurgeOf(account);
  if (!pending || purged.aborted) return;
  if (!isNewerOfAnother(pending)) await tolerate("Deleting a backup", deleteObjects(pending));
  if (purged.aborted) return;
  cancelPendingPurge(account, "a new backup is being stored");
  // Another deletion may have begun while the purge was at work.
  await deletionsEnded(account);
}
