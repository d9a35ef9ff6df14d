/** Nothing in the app calls these. They are part of what this room offers. */

import { apiService } from "@/api";
import { backupPrefs } from "@/core/prefs/backupPrefs";
import { device, type NetworkState } from "@/device";
import { toHex } from "@/wire/bytes";
import { numberFrom } from "@/wire/fields";
import { isRecord, listFrom, parseJson } from "@/wire/json";
import { type MessageRecord, mediaPathsOf } from "@/wire/records/message";
import { backupAccount } from "./account";
import {
  type BackupRunProgress,
  backupState,
  isProgressOf,
  type MediaUploadProgress,
} from "./backupState";
import { vemmoExportDir } from "./companionFolders";
import { sizeAt, textAt } from "./files";
import { countJournalLines, getPendingChangesFilePath } from "./journal/file";
import { session } from "./journal/hook";
import { askBackupServer, isLocalKeyMode } from "./keys/requests";
import { clearStoredKeyBlobs } from "./keys/storedBlobs";
import { qlog } from "./log";
import {
  decryptBackupMediaFile,
  encryptBackupMediaFile,
  getBackupMediaKey,
} from "./media/containers";
import { resolveMediaFiles } from "./media/paths";
import { getBackupDir } from "./names";
import { clearBackupState, deleteLocalBackupFiles } from "./purge/local";
import { takeIn } from "./restore/importRestore";
import { type EBackupMediaNetwork, getBackupMediaNetwork, isVemmoDestination } from "./settings";
import { isRunInProgress } from "./state/runs";
import type { OnRestoreStep } from "./state/steps";

/**
 * This moves the next due time, since isBackupDue reads the same value: 0, or a time still ahead
 * of the clock, makes an enabled backup due at once.
 */
export const setLastBackupAt = (time: number, account?: string) =>
  backupPrefs.lastSuccessAt.of(backupAccount(account)).set(time);

/** 0 for none. */
export const getBackupEnabledAt = (account?: string) =>
  backupPrefs.enabledAt.of(backupAccount(account)).get();

export interface NetworkDescription {
  label: string;
  type: string;
  connected: boolean;
  expensive: boolean;
  mediaSetting: EBackupMediaNetwork;
}

const NETWORK_LABELS: Record<NetworkState["type"], string> = {
  wifi: "Wi-Fi",
  cellular: "Cellular",
  ethernet: "Ethernet",
  none: "No connection",
};

export async function describeNetwork(account?: string): Promise<NetworkDescription> {
  const state = device.network.state();
  const { connected, type, expensive } = state;
  // Only Wi-Fi has a metered variant of its label. A costly cellular link stays "Cellular", and
  // its cost shows in `expensive` alone.
  const isMetered = type === "wifi" && expensive;
  const label = isMetered ? "Wi-Fi (metered/hotspot)" : NETWORK_LABELS[type];
  // The label depends on the connection first: a metered Wi-Fi that isn't connected reads "No
  // connection", though `type` still says "wifi".
  return {
    ...state,
    label: connected ? label : NETWORK_LABELS.none,
    mediaSetting: getBackupMediaNetwork(account),
  };
}

/** The bytes that the phone lacked for the companion app's copy. */
export function vemmoRoomShortfall(account?: string): number {
  // A shortfall that was stored earlier counts only while the companion app is the destination.
  // Otherwise the answer is 0, whatever is stored.
  const user = backupAccount(account);
  return isVemmoDestination(user) ? backupPrefs.vemmoNoRoom.of(user).get() : 0;
}

export interface VemmoExportSummary {
  /** The database included. */
  files: number;
  bytes: number;
  createdAt: number;
}

/** By the companion app's own list, `null` while there is none. */
export async function readVemmoExport(account: string): Promise<VemmoExportSummary | null> {
  const folder = vemmoExportDir(account);
  // Without a folder nothing is read, and the empty value fails the record check below just as a
  // manifest that isn't a record does.
  const manifest = folder && parseJson(await textAt(`${folder}/manifest.json`));
  if (!isRecord(manifest)) return null;
  // An entry that isn't a record becomes `false`, which adds 0 bytes but still counts as a file.
  // One entry of 10 bytes and one broken entry give 3 files, with the database, and 10 bytes.
  const sizes = listFrom(manifest.entries).map(
    (entry) => isRecord(entry) && numberFrom(entry.size),
  );
  return {
    files: sizes.length + 1,
    bytes: sizes.reduce<number>((total, size) => total + Number(size), 0),
    createdAt: numberFrom(manifest.createdAt),
  };
}

/**
 * Joins what the journal file holds with what the session has counted. The first two figures
 * belong to the given account, while the session's are passed on as they are, whichever account is
 * asked for.
 */
export async function getPendingChangesSummary(account = backupAccount()) {
  return {
    user: account,
    linesOnDisk: await countJournalLines(account),
    fileBytes: await sizeAt(getPendingChangesFilePath(account)),
    savedThisSession: session.saved,
    bytesThisSession: session.bytes,
    savedByKind: session.savedByKind,
    skipped: session.skipped,
  };
}

/** When the newest message was made whose file is in the backup. */
export const getMediaUploadedUntil = (account: string): number =>
  backupPrefs.mediaUploadedUntil.of(account).get();

export const resetMediaWatermark = (account: string): void =>
  backupPrefs.mediaUploadedUntil.of(account).remove();

export const shouldShowMediaUpload = (progress: MediaUploadProgress, account: string): boolean =>
  isProgressOf(progress, account) && progress.total > 0;

export async function isMessageMediaOnDisk(message: MessageRecord): Promise<boolean> {
  const { files } = resolveMediaFiles(message);
  const found = await Promise.all(files.map(({ localPath }) => device.files.exists(localPath)));
  // All three conditions are needed. `every` holds for an empty list, so a message without files
  // would otherwise pass, and a message with two paths of which only one could be resolved would
  // pass on that one file.
  return found.length > 0 && found.length === mediaPathsOf(message).length && found.every(Boolean);
}

/**
 * Serves both as the chunk size for encrypting and as the measure for the cases below, which lie
 * just under, on and just over a chunk's end. Change it here alone, so that they stay there.
 */
const CHUNK_BYTES = 65_536;

/**
 * Keep this to ASCII, since the text is cut by characters while the cases count bytes. Its 24
 * characters don't divide a chunk evenly: the second chunk starts 16 characters into the pattern,
 * so neighbouring chunks differ and a swap would show in the digest.
 */
const PATTERN = "Yarvo backup self-test. ";

/** Bytes. */
const CASES = {
  empty: 0,
  "one-byte": 1,
  "sub-chunk": CHUNK_BYTES - 1,
  "exact-chunk": CHUNK_BYTES,
  "chunk-plus-one": CHUNK_BYTES + 1,
  "multi-chunk": 3 * CHUNK_BYTES + 12_345,
};

/**
 * Reads the whole file into memory, which suits the cases here: the largest has 208,953 bytes.
 */
async function digestOf(path: string): Promise<string> {
  const bytes = await (await device.files.read(path)).arrayBuffer();
  return toHex(new Uint8Array(await crypto.subtle.digest("SHA-256", bytes)));
}

/**
 * Writes a plain file, encrypts it, decrypts the container and compares both ends. Each failure, a
 * thrown one included, becomes `false`, so the caller can go on with the next case.
 */
async function passes(name: string, size: number, key: string): Promise<boolean> {
  const folder = `${getBackupDir()}/selftest`;
  const plain = `${folder}/plain_${name}`;
  const container = `${folder}/container_${name}.ybkm`;
  const output = `${folder}/out_${name}`;
  try {
    // `repeat` drops the fraction, and the added 1 makes sure that there is enough to cut from:
    // 65,536 bytes take 2,731 repeats, or 65,544 characters, before the slice. Size 0 gives an
    // empty file.
    await device.files.write(plain, PATTERN.repeat(size / PATTERN.length + 1).slice(0, size));
    if (!(await encryptBackupMediaFile(plain, container, key, CHUNK_BYTES))) {
      qlog("selftest:", name, "FAILED — could not build container");
      return false;
    }
    if ((await decryptBackupMediaFile(container, output, key)) !== "written") {
      qlog("selftest:", name, "FAILED — could not decrypt");
      return false;
    }
    // Both digests are awaited within the `try`, before `finally` deletes the files that they
    // read.
    return (await digestOf(plain)) === (await digestOf(output));
  } catch (error) {
    qlog("selftest:", name, "FAILED —", error);
    return false;
  } finally {
    // Runs after the early returns too, when some of these files may never have been written.
    await device.files.deleteLocalFiles([plain, container, output]);
  }
}

/**
 * For diagnostics: whether this phone reads back the containers that it makes. Every case runs,
 * whatever became of those before.
 */
export async function verifyMediaContainerRoundTrip(): Promise<boolean> {
  const key = await getBackupMediaKey(backupAccount());
  if (!key) {
    qlog("selftest: ABORT — no media key");
    return false;
  }
  let allPassed = true;
  for (const [name, size] of Object.entries(CASES)) {
    // The cases run one after another, and `passes` is called before the result is looked at, so
    // an earlier failure can't skip it.
    if (!(await passes(name, size, key))) allPassed = false;
  }
  return allPassed;
}

/** As if the account had never been backed up. */
export async function resetBackupForTesting(account = backupAccount()): Promise<void> {
  if (!account) return;
  await clearBackupState(account);
  await deleteLocalBackupFiles(account);
}

export async function importRestoreFromVemmo(onStep?: OnRestoreStep): Promise<boolean> {
  // Any other outcome of the import is reported as `false`, without its reason.
  return (await takeIn(onStep)) === "restored";
}

export const getRunFailures = (account: string): number =>
  backupPrefs.runFailures.of(account).get();

export const getRunProgress = (): BackupRunProgress => backupState.get().runProgress;

/** A run, or the upload of media that follows one. */
export function isBackupBusy(account?: string): boolean {
  // The two halves differ in scope: a run counts whichever account it is for, but an upload only
  // if it is this account's. The upload needs its own check, as the run may have ended by then.
  return isRunInProgress() || isProgressOf(backupState.get().mediaUpload, backupAccount(account));
}

/** Nobody can open the stored backup any more, unless a phone still holds its key. */
export async function deleteBackupKeys(account: string): Promise<boolean> {
  // With local keys there is nothing to ask of the server. Otherwise it goes first, and without an
  // answer the key blobs on this phone stay as they are, so that the call can be repeated.
  if (!isLocalKeyMode()) {
    const answer = await askBackupServer(account, apiService.ybResetRecovery);
    if (!answer) return false;
  }
  clearStoredKeyBlobs(account);
  return true;
}
