/** The index that tells the companion app what a mirror holds, and when it is renewed. */
import { createKeyedQueue } from "@/core/async/serial";
import { logFailure } from "@/core/debugLog";
import { backupPrefs } from "@/core/prefs/backupPrefs";
import { getAccurateTime } from "@/core/time/clock";
import { device } from "@/device";
import { numberFrom } from "@/wire/fields";
import { isRecord, parseJson } from "@/wire/json";
import { BACKUP_DB_OBJECT } from "@/wire/objects";
import { MIRROR_INDEX, vemmoExportDir } from "../companionFolders";
import { textAt } from "../files";
import { qlog } from "../log";
import { BACKUP_MEDIA_FOLDER } from "../media/containers";
import { BACKUP_TRAIL_OBJECT } from "../names";
import {
  BACKUP_INTERVALS_MS,
  getBackupDestination,
  getBackupFrequency,
  getLastBackupAt,
  isBackupMediaIncluded,
  isCellularAllowedForMedia,
} from "../settings";

/** By these the companion app knows what it reads. That app takes every phone for the same system. */
export const CONTRACT = { contract: 1, os: "android" };

export interface MirrorEntry {
  /** Below the mirror's folder. */
  path: string;
  bytes: number;
}

const FREQUENCY_CODES = { test: 1, daily: 1, weekly: 2, monthly: 3 };

export function scheduleOf(account: string) {
  const frequency = getBackupFrequency(account);
  const [intervalMs, lastBackupAt] = [BACKUP_INTERVALS_MS[frequency], getLastBackupAt(account)];
  return {
    frequency,
    code: FREQUENCY_CODES[frequency],
    intervalMs,
    lastBackupAt,
    nextDueAt: lastBackupAt && lastBackupAt + intervalMs,
  };
}

export const settingsOf = (account: string) => ({
  destination: getBackupDestination(account),
  includeMedia: isBackupMediaIncluded(account),
  cellular: isCellularAllowedForMedia(account),
});

export const totalOf = (entries: readonly MirrorEntry[]): number =>
  entries.reduce((total, { bytes }) => total + bytes, 0);

/** `undefined` when there is none, or it can't be read. */
export async function readMirrorIndex(
  account: string,
): Promise<Record<string, unknown> | undefined> {
  const folder = vemmoExportDir(account);
  const index = folder && parseJson(await textAt(`${folder}/${MIRROR_INDEX}`));
  return isRecord(index) ? index : undefined;
}

/** Rises with every write, also when either the index or the preference has been lost. */
async function bumpMirrorRevision(account: string): Promise<number> {
  const stored = backupPrefs.mirrorRevision.of(account);
  const index = await readMirrorIndex(account);
  const revision = Math.max(stored.get(), numberFrom(index?.revision)) + 1;
  await stored.save(revision);
  return revision;
}

const inTurn = createKeyedQueue();

async function writeIndex(account: string, index: object): Promise<void> {
  await device.files.write(`${vemmoExportDir(account)}/${MIRROR_INDEX}`, JSON.stringify(index));
}

async function headOf(account: string, update: "full" | "trail") {
  return {
    ...CONTRACT,
    revision: await bumpMirrorRevision(account),
    quon: account,
    updatedAt: getAccurateTime(),
    device: device.info.deviceName || device.info.model || "unknown device",
    update,
    schedule: scheduleOf(account),
    settings: settingsOf(account),
  };
}

export function writeMirrorIndex(account: string, entries: readonly MirrorEntry[]): Promise<void> {
  const entryOf = (name: string) => entries.find(({ path }) => path === name) ?? null;
  return inTurn(account, async () =>
    writeIndex(account, {
      ...(await headOf(account, "full")),
      db: entryOf(BACKUP_DB_OBJECT),
      trail: entryOf(BACKUP_TRAIL_OBJECT),
      media: entries.filter(({ path }) => path.startsWith(`${BACKUP_MEDIA_FOLDER}/`)),
      totalBytes: totalOf(entries),
    }),
  );
}

/** To be called after the change journal's copy in the mirror was renewed. */
export function patchMirrorTrailEntry(account: string, bytes: number): Promise<void> {
  return inTurn(account, async () => {
    if (!(await readMirrorIndex(account))) return;
    const trail = { path: BACKUP_TRAIL_OBJECT, bytes };
    await writeIndex(account, { ...(await headOf(account, "trail")), trail, totalBytes: bytes });
  });
}

export type MirrorAnnouncement = "ok" | "not_installed" | "missing" | "failed" | "unavailable";

/** Lets the companion app take its copy. */
export async function announceLocalMirror(account: string): Promise<MirrorAnnouncement> {
  const folder = vemmoExportDir(account);
  if (!folder) return "unavailable";
  try {
    const index = await readMirrorIndex(account);
    const updatedAt = numberFrom(index?.updatedAt);
    if (!updatedAt) return "missing";
    backupPrefs.mirrorDir.of(account).set(folder);
    const revision = numberFrom(index?.revision);
    const answer = await device.companion.announceBackupMirror(
      account,
      folder,
      updatedAt,
      revision,
    );
    return answer === "not_shareable" ? "failed" : answer;
  } catch (error) {
    logFailure("Announcing the mirror", error);
    return "failed";
  }
}

/** Hands over what the last run has written. */
export const sendVemmoExport = announceLocalMirror;

/** Tells the companion app of other settings; resolves with whether there is a mirror to tell of. */
export async function patchMirrorSchedule(account: string): Promise<boolean> {
  const isPatched = await inTurn(account, async () => {
    const index = await readMirrorIndex(account);
    if (!index) return false;
    await writeIndex(account, {
      ...index,
      schedule: scheduleOf(account),
      settings: settingsOf(account),
      revision: await bumpMirrorRevision(account),
      updatedAt: getAccurateTime(),
    });
    return true;
  });
  if (isPatched) qlog("mirror: schedule handed over —", await announceLocalMirror(account));
  return isPatched;
}
