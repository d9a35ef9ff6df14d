/** A whole copy of the backup in a folder on the phone, from which the companion app takes its own. */
import { inBackground, logFailure } from "@/core/debugLog";
import { backupPrefs } from "@/core/prefs/backupPrefs";
import { device } from "@/device";
import { BACKUP_DB_OBJECT } from "@/wire/objects";
import { accountSwitchedAway } from "../account";
import { discardVemmoExport, vemmoExportDir } from "../companionFolders";
import { sizeAt } from "../files";
import { markBackupSucceeded } from "../journal/backedUp";
import { qlog } from "../log";
import {
  BACKUP_MEDIA_FOLDER,
  encryptBackupMediaFile,
  getBackupMediaKey,
  mediaObjectPath,
} from "../media/containers";
import { collectExportableMedia } from "../media/rows";
import { BACKUP_TRAIL_OBJECT } from "../names";
import { isBackupMediaIncluded, setVemmoQuonWarning } from "../settings";
import { buildBackupDatabase } from "../snapshot/build";
import { setRunPhase } from "../state/runs";
import { untilPurged } from "../state/untilPurged";
import { checkVemmoQuon } from "./account";
import { announceLocalMirror, type MirrorEntry, totalOf, writeMirrorIndex } from "./mirrorIndex";
import { checkFreeSpace, estimateMirrorWork, LEAST_FREE_BYTES, megabytes } from "./space";

/** The phone's free space is looked at again after so much has been written. */
const CHECK_EVERY_BYTES = 64 * 1024 * 1024;

/**
 * In the "media" phase the numbers count files. Those that failed aren't in `current`, so it can
 * end below `total`. The other phases have a `total` of 1.
 */
export interface MirrorStep {
  phase: "preparing" | "database" | "media" | "finishing" | "done";
  current: number;
  total: number;
}
type OnMirrorStep = (step: MirrorStep) => void;

export type MirrorFailure =
  "no-account" | "no-key" | "no-space" | "no-snapshot" | "failed" | "switched";

/**
 * A file that has been dealt with adds to one of the three. A skipped one has its container in the
 * folder already and is part of the mirror all the same.
 */
interface MediaCounts {
  mediaCopied: number;
  mediaSkipped: number;
  mediaFailed: number;
}

/**
 * The counts come with a failure too and tell how far the media got before it.
 */
export type MirrorWriteResult = MediaCounts &
  (
    | { ok: false; reason: MirrorFailure }
    | {
        ok: true;
        bytes: number;
        orphansRemoved: number;
        /** Of the change journal, which the snapshot contains already. */
        journalLines: number;
        /** Whether the companion app can take its copy. */
        roomForVemmo: boolean;
      }
  );

/**
 * What the steps of one pass share. `entries` and `counts` are filled in place: the database adds
 * its entries first, then the media, and the index and the sweep rely on the finished list.
 */
interface Mirror {
  account: string;
  folder: string;
  key: string;
  entries: MirrorEntry[];
  counts: MediaCounts;
  onStep: OnMirrorStep;
  purged: AbortSignal;
}

/** Resolves with whether the phone has space for what is to be written and for the copy of it all. */
async function hasRoom(account: string): Promise<boolean> {
  const work = await estimateMirrorWork(account);
  // The companion app copies the whole mirror, not just what is new. With 100 MB there and 50 MB
  // to add, its copy takes 150 MB, and the check is for 200 MB.
  const copied = work.existingBytes + work.totalBytes;
  const space = await checkFreeSpace(work.totalBytes + copied);
  if (space.unknown) qlog("mirror: free space unreadable — continuing");
  if (!space.ok) {
    qlog("mirror: ABORT — not enough free space for this backup and Vemmo's copy", {
      weAddMB: megabytes(work.totalBytes),
      vemmoNeedsMB: megabytes(copied),
      headroomMB: megabytes(space.headroom),
      freeMB: megabytes(space.free),
      shortMB: megabytes(space.shortfall),
    });
  }
  return space.ok;
}

/** Resolves with the lines of the change journal that the snapshot contains. */
async function writeDatabase({ account, folder, entries }: Mirror): Promise<number | undefined> {
  const snapshot = await buildBackupDatabase(account);
  // Anything but an object means that there is no snapshot. The caller compares with `undefined`,
  // as 0 journal lines is a valid result.
  if (typeof snapshot !== "object") return undefined;
  const database = `${folder}/${BACKUP_DB_OBJECT}`;
  await device.files.copy(snapshot.path, database);
  // All changes so far are in the snapshot.
  await device.files.write(`${folder}/${BACKUP_TRAIL_OBJECT}`, "");
  entries.push(
    { path: BACKUP_DB_OBJECT, bytes: await sizeAt(database) },
    { path: BACKUP_TRAIL_OBJECT, bytes: 0 },
  );
  return snapshot.journalLines;
}

/**
 * Encrypts the files that have no container yet. Resolves with the reason for stopping early, or
 * with nothing when the list is through; a single file that fails doesn't stop it.
 */
async function writeMedia(mirror: Mirror): Promise<MirrorFailure | undefined> {
  const { account, folder, key, entries, counts, onStep, purged } = mirror;
  // Without media the list is empty, so no container gets into `entries` and the sweep then
  // removes those of earlier passes.
  const files = isBackupMediaIncluded(account) ? await collectExportableMedia(account) : [];
  const total = files.length;
  onStep({ phase: "media", current: 0, total });
  let unchecked = 0;
  for (const { localPath, remoteName } of files) {
    // Looked at before each file, because the account can change or the backup be purged while the
    // one before it is encrypted.
    if (accountSwitchedAway(account) || purged.aborted) return "switched";
    const path = mediaObjectPath(remoteName);
    const container = `${folder}/${path}`;
    const [local, mirrored] = await Promise.all([sizeAt(localPath), sizeAt(container)]);
    // A size of 0 counts as absent. An empty container is written again, and an empty local file
    // without a container is counted as failed.
    if (mirrored === 0 && local > 0) {
      // Adds up local sizes, and the check comes before the file that reaches the limit is
      // written. With files of 30 MB the third makes 90 MB and sets it off, then the count starts
      // again from 0.
      unchecked += local;
      if (unchecked >= CHECK_EVERY_BYTES) {
        unchecked = 0;
        // Asked with 0 bytes just to learn what is free. A reading that can't be had doesn't stop
        // the pass.
        const { free, unknown } = await checkFreeSpace(0);
        if (!unknown && free < LEAST_FREE_BYTES) return "no-space";
      }
    }
    // A container with content is kept without a look at the local file, so a photo that has since
    // gone from the phone stays in the mirror while it is still listed.
    if (mirrored > 0) counts.mediaSkipped += 1;
    else if (local > 0 && (await encryptBackupMediaFile(localPath, container, key))) {
      counts.mediaCopied += 1;
    } else {
      counts.mediaFailed += 1;
      // Without an entry the file is missing from the index too, and the next pass tries it again
      // if it is still listed.
      continue;
    }
    // `mirrored` was read before the encryption and is 0 for a new container, which is therefore
    // measured now.
    entries.push({ path, bytes: mirrored || (await sizeAt(container)) });
    onStep({ phase: "media", current: counts.mediaCopied + counts.mediaSkipped, total });
  }
  return undefined;
}

/** Resolves with how many containers went that no message names any more. */
async function sweepMirrorOrphans({ folder, entries }: Mirror): Promise<number> {
  // Full paths, to compare with those that the folder's listing gives.
  const named = new Set(entries.map(({ path }) => `${folder}/${path}`));
  const found = await device.files.list(`${folder}/${BACKUP_MEDIA_FOLDER}`);
  const orphans = found.filter(({ isDirectory, path }) => !isDirectory && !named.has(path));
  await device.files.deleteLocalFiles(orphans.map(({ path }) => path));
  if (orphans.length > 0) qlog("mirror: removed", orphans.length, "orphaned file(s)");
  return orphans.length;
}

/** Remembers for the settings page when the companion app has no space for its copy. */
async function noteRoomForVemmo(account: string, bytes: number): Promise<boolean> {
  const { ok, free, shortfall } = await checkFreeSpace(bytes);
  // 0 stands for enough room, any other number for the bytes that the copy needs. The mirror
  // itself is already written, so a lack of room here doesn't fail the pass.
  backupPrefs.vemmoNoRoom.of(account).set(ok ? 0 : bytes);
  if (!ok) {
    qlog("mirror: WARNING — written, but there is no room for Vemmo to copy it", {
      backupMB: megabytes(bytes),
      freeMB: megabytes(free),
      shortMB: megabytes(shortfall),
    });
  }
  return ok;
}

/**
 * The database comes first and the index after the media, since the index is made from the entries
 * that both have added.
 */
async function writeInto(mirror: Mirror): Promise<MirrorWriteResult> {
  const { account, counts, entries, onStep } = mirror;
  onStep({ phase: "database", current: 0, total: 1 });
  const journalLines = await writeDatabase(mirror);
  if (journalLines === undefined) return { ok: false, reason: "no-snapshot", ...counts };
  onStep({ phase: "database", current: 1, total: 1 });

  const reason = await writeMedia(mirror);
  // The files that are there already are of use, and the next run goes on from them.
  if (reason === "no-space") await writeMirrorIndex(account, entries);
  // After "switched" neither the index is written nor anything swept.
  if (reason) return { ok: false, reason, ...counts };

  onStep({ phase: "finishing", current: 0, total: 1 });
  // Written before the sweep, so that an index which still names the orphans is replaced before
  // their files go.
  await writeMirrorIndex(account, entries);
  const orphansRemoved = await sweepMirrorOrphans(mirror);
  const bytes = totalOf(entries);
  const roomForVemmo = await noteRoomForVemmo(account, bytes);
  onStep({ phase: "done", current: 1, total: 1 });
  return { ok: true, ...counts, bytes, orphansRemoved, journalLines, roomForVemmo };
}

export async function writeLocalMirror(
  account: string,
  onStep: OnMirrorStep = () => {},
  purged = untilPurged(account),
): Promise<MirrorWriteResult> {
  // The steps change this same object, and `refuse` copies it only when called. An error after
  // three copied files thus still reports `mediaCopied: 3`.
  const counts = { mediaCopied: 0, mediaSkipped: 0, mediaFailed: 0 };
  const refuse = (reason: MirrorFailure) => ({ ok: false, reason, ...counts }) as const;
  const folder = vemmoExportDir(account);
  if (!folder) return refuse("no-account");
  const key = await getBackupMediaKey(account);
  if (!key) {
    qlog("mirror: ABORT — no media key");
    return refuse("no-key");
  }
  onStep({ phase: "preparing", current: 0, total: 1 });
  try {
    if (!(await hasRoom(account))) return refuse("no-space");
    // The `await` is needed: without it a rejection would pass by the `catch` below and reach the
    // caller.
    return await writeInto({ account, folder, key, entries: [], counts, onStep, purged });
  } catch (error) {
    logFailure("Writing the mirror", error);
    return refuse("failed");
  }
}

export interface MirrorPassResult {
  ok: boolean;
  outcome:
    | "done"
    | "partial"
    | "failed"
    | "no-space"
    | "account-changed"
    | "not-enabled"
    | "vemmo-missing"
    | "vemmo-account";
}

/**
 * Reasons that aren't named here are reported as "failed".
 */
const FAILED_OUTCOMES: Partial<Record<MirrorFailure, MirrorPassResult["outcome"]>> = {
  switched: "account-changed",
  "no-space": "no-space",
};

/** What a run does in place of its steps for the cloud. */
export async function runLocalMirrorPass(
  account: string,
  source: string,
  onStep?: OnMirrorStep,
  purged = untilPurged(account),
): Promise<MirrorPassResult> {
  // Comes before any writing, since a companion app that is missing or signed in to another
  // account couldn't use the mirror. Silence is no such proof, and the pass goes on.
  const companion = await checkVemmoQuon(account);
  const isMissing = companion === "not-installed";
  if (isMissing || companion === "mismatch") {
    setVemmoQuonWarning(account, true);
    qlog(`backup run(${source}): STANDING DOWN —`, companion);
    return { ok: false, outcome: isMissing ? "vemmo-missing" : "vemmo-account" };
  }
  if (companion === "ok") setVemmoQuonWarning(account, false);
  else qlog(`backup run(${source}): Vemmo did not answer the account check — writing anyway`);

  setRunPhase(account, "database");
  const written = await writeLocalMirror(account, onStep, purged);
  // Has to come before `written.ok` is looked at. A purge during the media gives "switched", which
  // would be reported as a change of account, and one after the last file leaves a finished mirror
  // behind.
  if (purged.aborted) {
    // The purge has removed only what was there by then.
    await discardVemmoExport(account);
    return { ok: false, outcome: "not-enabled" };
  }
  if (!written.ok) {
    qlog(`backup run(${source}): local mirror FAILED —`, written.reason);
    return { ok: false, outcome: FAILED_OUTCOMES[written.reason] ?? "failed" };
  }
  // Also for a pass in which some media failed: the snapshot is complete, and `journalLines` tells
  // how much of the change journal it covers.
  markBackupSucceeded(account, { journalLines: written.journalLines });
  setVemmoQuonWarning(account, false);
  // Not waited for, so the pass succeeds once the mirror is written, whether or not the companion
  // app takes its copy.
  inBackground("Handing over the mirror", announceLocalMirror(account));
  return { ok: true, outcome: written.mediaFailed > 0 ? "partial" : "done" };
}
