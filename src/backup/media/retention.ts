/** Removes from the server the files that no message names any more, with patience. */

import { createKeyedQueue } from "@/core/async/serial";
import { logFailure } from "@/core/debugLog";
import { backupPrefs } from "@/core/prefs/backupPrefs";
import { getAccurateTime } from "@/core/time/clock";
import { device } from "@/device";
import { isTimeCertain } from "@/services/server/maintenance";
import { deleteBackupObjects } from "../bucket/deletion";
import { ensureBucketSession, getBackupBucketFolder } from "../bucket/session";
import { forgetServerFull } from "../bucket/space";
import { appendMediaLedger, type MediaLedgerState, readMediaLedger } from "../journal/ledger";
import { qlog } from "../log";
import { getBackupDir } from "../names";
import {
  getLastBackupAt,
  isBackupEnabled,
  isBackupMediaIncluded,
  isVemmoDestination,
} from "../settings";
import { askWhetherHeld } from "../state/heldForPin";
import { RestoreOfferStore } from "../state/offerStore";
import { isRestoreInFlight } from "../state/restore";
import { mediaObjectPath } from "./containers";
import { stopBackupMediaQueue } from "./queue";
import { mediaItemsOf, selectLiveMedia } from "./rows";
import { isMediaPassInFlight } from "./upload";

const DAY_MS = 24 * 60 * 60 * 1000;
const RETENTION_INTERVAL_MS = DAY_MS;
/** Erased by mistake, or by a fault, a file can still come back this long. */
const ORPHAN_GRACE_MS = 7 * DAY_MS;
/** When so large a share is orphaned at once, the messages may be what has been lost. */
const ORPHAN_CAP = 0.3;
const ORPHAN_SMALL_SAMPLE = 20;
const ORPHAN_CAP_SMALL_SAMPLE = 0.7;
const ORPHAN_CAP_HOLD_MS = 3 * DAY_MS;
const RETENTION_DELETE_BATCH = 500;

export interface RetentionReport {
  /** Whether the sweep reached its end. */
  ran: boolean;
  reason: string;
  everUploaded: number;
  liveNames: number;
  orphans: number;
  newlySeen: number;
  recovered: number;
  /** Orphans whose grace has passed. */
  dueForDeletion: string[];
  /** The reason passes by itself, so the day isn't used up. */
  retry: boolean;
}

const refuse = (reason: string, retry = false): RetentionReport => ({
  ran: false,
  reason,
  everUploaded: 0,
  liveNames: 0,
  orphans: 0,
  newlySeen: 0,
  recovered: 0,
  dueForDeletion: [],
  retry,
});

/** The list of objects to delete. A purge deletes what it still names. */
export const deleteManifestPath = (account: string) =>
  `${getBackupDir()}/tiles_delete_${account}.json`;

/**
 * Runs an account's deletions one after the other. All go by the same list, and a second one would
 * take it away from the first.
 */
export const deletionInTurn = createKeyedQueue();

export async function collectLiveMediaNames(account: string): Promise<Set<string>> {
  const items = mediaItemsOf(await selectLiveMedia(account));
  return new Set(items.map(({ remoteName }) => remoteName));
}

function reasonToWait(account: string): RetentionReport | undefined {
  if (!account) return refuse("no account");
  if (!isBackupEnabled(account)) return refuse("backup disabled");
  if (isRestoreInFlight(account)) return refuse("a restore is in progress", true);
  if (RestoreOfferStore.getPending(account)) return refuse("a restore decision is pending", true);
  if (getLastBackupAt(account) === 0) return refuse("no successful backup yet");
  if (isMediaPassInFlight()) return refuse("a media pass is in flight", true);
  return undefined;
}

/** Whether the orphans are so many that they have to stay so for days before they are believed. */
function isJumpOnHold(account: string, orphans: number, uploaded: number, now: number): boolean {
  const cap = uploaded < ORPHAN_SMALL_SAMPLE ? ORPHAN_CAP_SMALL_SAMPLE : ORPHAN_CAP;
  const since = backupPrefs.highOrphansSince.of(account);
  const [isOver, firstSeen] = [orphans / uploaded > cap, since.get()];
  if (isOver && (firstSeen === 0 || firstSeen > now)) since.set(now);
  else if (!isOver || now - firstSeen >= ORPHAN_CAP_HOLD_MS) since.remove();
  return isOver && since.isStored();
}

/** "due" is to be deleted, "new" starts its grace now, "waiting" goes on with it. */
function stageOf(name: string, { status, seenAt }: MediaLedgerState, now: number) {
  const seen = seenAt.get(name) ?? 0;
  if (status.get(name) !== "orphan" || seen === 0 || seen > now) return "new";
  return now - seen >= ORPHAN_GRACE_MS ? "due" : "waiting";
}

const uploadedIn = ({ status }: MediaLedgerState): string[] =>
  [...status].flatMap(([name, state]) => (state === "done" || state === "orphan" ? name : []));

/** Orphans that messages name again. One that was due may be gone already, so it is sent anew. */
async function takeBack(
  account: string,
  ledger: MediaLedgerState,
  live: ReadonlySet<string>,
): Promise<number> {
  const now = getAccurateTime();
  const recovered = [...live].filter((name) => ledger.status.get(name) === "orphan");
  const isDue = (name: string) => stageOf(name, ledger, now) === "due";
  const [due, kept] = [recovered.filter(isDue), recovered.filter((name) => !isDue(name))];
  await appendMediaLedger(account, due, "deleted");
  await appendMediaLedger(account, kept, "done");
  return recovered.length;
}

/**
 * For files that belong to the backup again: those that were to go needn't be sent once more. What is being deleted is gone
 * by then, or a file that is sent anew would go with it.
 */
export async function takeBackIncludedMedia(account: string): Promise<void> {
  await deletionInTurn(account, async () =>
    takeBack(account, await readMediaLedger(account), await collectLiveMediaNames(account)),
  );
}

export async function findOrphanedBackupMedia(account: string): Promise<RetentionReport> {
  const wait = reasonToWait(account);
  if (wait) return wait;
  const ledger = await readMediaLedger(account);
  const uploaded = uploadedIn(ledger);
  if (uploaded.length === 0) return refuse("the ledger holds nothing that was uploaded");
  const isIncluded = isBackupMediaIncluded(account);
  const live = isIncluded ? await collectLiveMediaNames(account) : new Set<string>();
  if (isIncluded && live.size === 0) {
    qlog(
      "retention: ABORT — no live media rows at all, refusing to treat the whole ledger as garbage",
    );
    return refuse("no live media rows");
  }

  const now = getAccurateTime();
  const orphans = uploaded.filter((name) => !live.has(name));
  // Where the person has left the files out, that they are orphaned at once is no accident.
  if (isJumpOnHold(account, isIncluded ? orphans.length : 0, uploaded.length, now)) {
    return refuse("orphan fraction over the cap");
  }
  const inStage = (stage: ReturnType<typeof stageOf>) =>
    orphans.filter((name) => stageOf(name, ledger, now) === stage);
  const newlySeen = inStage("new");
  await appendMediaLedger(account, newlySeen, "orphan");
  const recovered = await takeBack(account, ledger, live);
  return {
    ran: true,
    reason: "ok",
    everUploaded: uploaded.length,
    liveNames: live.size,
    orphans: orphans.length,
    newlySeen: newlySeen.length,
    recovered,
    dueForDeletion: inStage("due"),
    retry: false,
  };
}

/** Resolves with whether all of them are gone. Files that were `leftOut` stay if they are included again meanwhile. */
async function deleteMedia(
  account: string,
  names: readonly string[],
  leftOut: boolean,
): Promise<boolean> {
  const folder = getBackupBucketFolder(account);
  if (!folder) return false;
  if (!(await ensureBucketSession("retention", account))) {
    qlog("retention: delete deferred — no bucket session");
    return false;
  }
  if (await askWhetherHeld(account)) return false;
  const keys = names.map((name) => ({ key: `${folder}/${mediaObjectPath(name)}`, name }));
  const manifest = deleteManifestPath(account);
  const isCalledOff = () => leftOut && isBackupMediaIncluded(account);
  return deletionInTurn(account, async () => {
    await device.files.write(manifest, JSON.stringify({ quon: account, keys }));
    const { status, ...reply } = await deleteBackupObjects(account, manifest, isCalledOff);
    if (status !== "ok") {
      qlog("retention: delete FAILED, the manifest is kept —", reply);
      return false;
    }
    await appendMediaLedger(account, names, "deleted");
    await device.files.remove(manifest);
    return true;
  });
}

/** The rest of a long list waits for the next day. */
export async function deleteOrphanedBackupMedia(
  account: string,
  { dueForDeletion, liveNames }: RetentionReport,
): Promise<void> {
  // Only where the person has left all files out is none live.
  await deleteMedia(account, dueForDeletion.slice(0, RETENTION_DELETE_BATCH), liveNames === 0);
}

/**
 * The files on the server that the person has left out of the backup since. Until a restore has ended, some may be
 * nowhere else.
 */
async function leftOutMedia(account: string): Promise<string[]> {
  if (isBackupMediaIncluded(account) || isRestoreInFlight(account)) return [];
  return uploadedIn(await readMediaLedger(account));
}

export const hasLeftOutMedia = async (account: string) => (await leftOutMedia(account)).length > 0;

/**
 * Deletes the files that the backup leaves out without a week's grace, for somebody who needs their room. Where that
 * breaks off, the next sweeps go on.
 */
export async function deleteLeftOutMedia(account: string): Promise<void> {
  await stopBackupMediaQueue(account);
  const names = await leftOutMedia(account);
  if (names.length === 0) return;
  // Twice the grace: a clock that is put back meanwhile mustn't make a deleted file count as stored.
  await appendMediaLedger(account, names, "orphan", getAccurateTime() - 2 * ORPHAN_GRACE_MS);
  backupPrefs.retentionLastRunAt.of(account).remove();
  for (let at = 0; at < names.length; at += RETENTION_DELETE_BATCH) {
    const batch = names.slice(at, at + RETENTION_DELETE_BATCH);
    if (reasonToWait(account) || !(await deleteMedia(account, batch, true))) return;
  }
  forgetServerFull(account);
}

let isRunning = false;

/** Once a day for each account, or now. */
export async function runRetentionIfDue(account: string, runNow = false): Promise<RetentionReport> {
  if (isVemmoDestination(account)) {
    return refuse("local destination — the mirror sweeps its own orphans");
  }
  const lastRun = backupPrefs.retentionLastRunAt.of(account);
  const [last, now] = [lastRun.get(), getAccurateTime()];
  const isDue = last === 0 || last > now || now - last >= RETENTION_INTERVAL_MS;
  if (!runNow && !isDue) return refuse("not due yet");
  if (!(await isTimeCertain())) return refuse("the time isn't certain", true);
  if (isRunning) return refuse("a retention pass is already running", true);
  isRunning = true;
  try {
    const report = await findOrphanedBackupMedia(account);
    if (report.retry) qlog("retention: slot not consumed —", report.reason);
    else lastRun.set(now);
    if (report.dueForDeletion.length > 0) await deleteOrphanedBackupMedia(account, report);
    return report;
  } catch (error) {
    logFailure("Clearing old media out of the backup", error);
    return refuse("threw", true);
  } finally {
    isRunning = false;
  }
}
