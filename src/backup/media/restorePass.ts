/** One pass over the files that an account's messages name and this phone lacks. */

import { logFailure } from "@/core/debugLog";
import { lookAgain } from "@/core/media/objectUrls";
import { backupPrefs } from "@/core/prefs/backupPrefs";
import { getAccurateTime } from "@/core/time/clock";
import { dbService } from "@/db";
import { device } from "@/device";
import { parentOf } from "@/device/shared/files";
import { readLiving } from "@/messaging/files/erasure";
import type { MessageKey } from "@/wire/records/message";
import { accountSwitchedAway } from "../account";
import { getBackupBucketFolder } from "../bucket/session";
import {
  appendMediaLedger,
  flushMediaLedger,
  noteInMediaLedger,
  readMediaLedger,
} from "../journal/ledger";
import { canTransferMediaNow } from "../settings";
import { isMediaRestorePending, setRestoreState } from "../state/restore";
import type { OnRestoreStep } from "../state/steps";
import { runWithConcurrency } from "./concurrency";
import { getBackupMediaKey, mediaObjectPath } from "./containers";
import {
  type Fetched,
  fetchMediaFile,
  listContainers,
  type MediaSource,
  restoreStagingFolder,
} from "./fetch";
import { type MediaFileRef, resolveMediaFiles } from "./paths";
import { getMediaRestoreProgress, publishMediaProgress } from "./restoreProgress";
import { selectEligibleMedia } from "./rows";

const MEDIA_RESTORE_CONCURRENCY = 3;
/** So many containers of another key and none of ours: the key may be what is wrong. */
const ENOUGH_OF_ANOTHER_KEY = 3;
/** The line may be dead, or the server: thousands of files would each find that out. */
const FAILURES_IN_A_ROW = 10;
const WEEK_MS = 7 * 24 * 60 * 60 * 1000;

export interface MediaRestoreCounts {
  /** Files. */
  restored: number;
  /** Messages that were given up. */
  failed: number;
  /** Messages whose files are worth another try. */
  retryable: number;
  /** Files. */
  alreadyPresent: number;
  isDiskFull: boolean;
}

interface WantedFile extends MediaFileRef {
  messages: MessageKey[];
}

/** Each file once, in the order of the messages that name it: oldest first. */
async function findMissing(account: string): Promise<{ missing: WantedFile[]; present: number }> {
  const wanted = new Map<string, WantedFile>();
  for (const row of await selectEligibleMedia(account)) {
    const { conversationId, created, user } = row;
    for (const file of resolveMediaFiles(row).files) {
      const entry = wanted.get(file.remoteName) ?? { ...file, messages: [] };
      entry.messages.push({ conversationId, created, user: user ?? "" });
      wanted.set(file.remoteName, entry);
    }
  }
  const files = [...wanted.values()];
  const folders = new Set(files.map(({ localPath }) => parentOf(localPath)));
  const present = new Set<string>();
  for (const folder of folders) {
    for (const name of await device.files.names(folder)) present.add(`${folder}/${name}`);
  }
  const missing = files.filter(({ localPath }) => !present.has(localPath));
  return { missing, present: files.length - missing.length };
}

/**
 * A file's messages may have been erased since the pass began, and also while the file was on the
 * way.
 */
async function isStillWanted({ messages }: WantedFile, account: string): Promise<boolean> {
  const living = await Promise.all(messages.map((message) => readLiving(message, account)));
  return living.some(Boolean);
}

type Tally = Record<Fetched, number>;

/** Another key may yet be entered, by the phrase. A key that hasn't been entered in a week won't be. */
function mayKeyBeWrong(account: string, { otherKey, restored }: Tally): boolean {
  const isRecent = getAccurateTime() - backupPrefs.restoredAt.of(account).get() < WEEK_MS;
  return isRecent && otherKey > 0 && restored === 0;
}

/** The other files would fare no better. */
const isPointless = (account: string, tally: Tally): boolean =>
  tally.refused > 0 ||
  tally["disk full"] > 0 ||
  (tally.otherKey >= ENOUGH_OF_ANOTHER_KEY && mayKeyBeWrong(account, tally));

/** A message with one file that is lost for good is given up, also if its others came back. */
async function giveUpLost(
  account: string,
  outcomes: ReadonlyMap<WantedFile, Fetched>,
  isKeyInDoubt: boolean,
): Promise<Pick<MediaRestoreCounts, "failed" | "retryable">> {
  const lasting = isKeyInDoubt ? ["missing", "damaged"] : ["missing", "damaged", "otherKey"];
  const lost = new Map<string, MessageKey>();
  const waiting = new Set<string>();
  for (const [{ messages }, outcome] of outcomes) {
    for (const message of messages) {
      const id = JSON.stringify(message);
      if (lasting.includes(outcome)) lost.set(id, message);
      else if (outcome !== "restored") waiting.add(id);
    }
  }
  await dbService.markMediaNotRestored([...lost.values()], account);
  const retryable = [...waiting].filter((id) => !lost.has(id)).length;
  return { failed: lost.size, retryable };
}

interface Pass {
  account: string;
  source: MediaSource;
  key: string;
  onStep: OnRestoreStep | undefined;
}

/** Containers that lie on the phone need no line. */
const mayFetch = async (account: string, { vemmoFolder }: MediaSource): Promise<boolean> =>
  vemmoFolder !== undefined || canTransferMediaNow(account);

/**
 * Has files sent anew that are no longer stored: another phone may have given them up, or the server was put back to an
 * earlier copy. Resolves with the containers that are there, and nothing when they can't be listed.
 */
export async function lookForGone(
  account: string,
  source: MediaSource = { bucketFolder: getBackupBucketFolder(account) },
): Promise<ReadonlySet<string> | undefined> {
  const containers = await listContainers(account, source);
  if (!containers) return undefined;
  const { done } = await readMediaLedger(account);
  const gone = [...done].filter((name) => !containers.has(mediaObjectPath(name)));
  await appendMediaLedger(account, gone, "deleted");
  return containers;
}

async function restoreMissing({ account, source, key, onStep }: Pass): Promise<MediaRestoreCounts> {
  const restoredAt = backupPrefs.restoredAt.of(account);
  const begun = restoredAt.get();
  /** A purge, or an erasure of the chats, ends the restore meanwhile, and another one brings more to look for. */
  const isOver = () => !isMediaRestorePending(account) || restoredAt.get() !== begun;
  // What an erasure has still to delete may lie where the restored files are to come back.
  await dbService.deleteNotedFiles();
  const [{ missing, present }, containers] = await Promise.all([
    findMissing(account),
    lookForGone(account, source),
  ]);
  const isStored = ({ remoteName }: WantedFile) =>
    containers?.has(mediaObjectPath(remoteName)) ?? true;
  const wanted = missing.filter(isStored);
  const outcomes = new Map<WantedFile, Fetched>(
    missing.filter((file) => !isStored(file)).map((file) => [file, "missing"]),
  );

  const total = present + wanted.length;
  let current = present;
  function report(active: boolean, { failed = 0, force = true } = {}): void {
    onStep?.({ phase: "media", current, total });
    publishMediaProgress({ active, current, total, failed, quon: account }, force);
  }
  report(wanted.length > 0);

  const tally: Tally = {
    restored: 0,
    missing: 0,
    damaged: 0,
    otherKey: 0,
    failed: 0,
    refused: 0,
    "disk full": 0,
  };
  let hasStopped = false;
  let failuresInARow = 0;
  /** So many failures may also come from broken files, and every pass would end at those. */
  async function isLineDead(): Promise<boolean> {
    if (source.vemmoFolder !== undefined || failuresInARow < FAILURES_IN_A_ROW) return false;
    failuresInARow = 0;
    return (await listContainers(account, source)) === undefined;
  }
  async function bring(file: WantedFile): Promise<void> {
    const outcome = await fetchMediaFile(file, source, key, account);
    outcomes.set(file, outcome);
    tally[outcome] += 1;
    failuresInARow = outcome === "failed" ? failuresInARow + 1 : 0;
    if (outcome !== "restored") return;
    if (await isStillWanted(file, account)) lookAgain(file.localPath);
    else await device.files.deleteLocalFiles([file.localPath]);
    await noteInMediaLedger(account, file.remoteName, "done");
  }
  await runWithConcurrency(wanted, MEDIA_RESTORE_CONCURRENCY, async (file) => {
    hasStopped ||= isOver() || isPointless(account, tally) || accountSwitchedAway(account);
    // Other files are fetched meanwhile, and one of them may stop the pass.
    if (hasStopped || (await isLineDead()) || !(await mayFetch(account, source))) hasStopped = true;
    if (hasStopped) return;
    if (await isStillWanted(file, account)) await bring(file);
    current += 1;
    report(true, { force: false });
  }).finally(() => flushMediaLedger(account));

  const { failed, retryable } = await giveUpLost(account, outcomes, mayKeyBeWrong(account, tally));
  const isOwed = !isOver() && (hasStopped || retryable > 0);
  if (!isOver()) await setRestoreState(account, isOwed ? "media" : "complete");
  report(isOwed, { failed });
  return {
    restored: tally.restored,
    failed,
    retryable,
    alreadyPresent: present,
    isDiskFull: tally["disk full"] > 0,
  };
}

export async function restoreMediaFromBackup(
  account: string,
  source: MediaSource,
  onStep?: OnRestoreStep,
): Promise<MediaRestoreCounts> {
  const nothing = { restored: 0, failed: 0, retryable: 0, alreadyPresent: 0, isDiskFull: false };
  const key = await getBackupMediaKey(account);
  const mayTransfer = await mayFetch(account, source);
  if (!key || !mayTransfer) {
    // Unless an erasure has ended it meanwhile: the backup would never be offered again.
    if (mayTransfer && isMediaRestorePending(account)) await setRestoreState(account, "complete");
    const idle = { active: false, current: 0, total: 0, failed: 0, quon: account };
    publishMediaProgress(idle, true);
    return nothing;
  }
  try {
    return await restoreMissing({ account, source, key, onStep });
  } catch (error) {
    logFailure("Restoring media", error);
    const active = isMediaRestorePending(account);
    publishMediaProgress({ ...getMediaRestoreProgress(), active, quon: account }, true);
    return nothing;
  } finally {
    await device.files.remove(restoreStagingFolder());
  }
}
