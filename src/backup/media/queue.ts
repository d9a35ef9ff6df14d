/**
 * Sends an account's media while the app is open, one file after the other. What is left stands in a
 * file, from which the next start goes on.
 */
import { delay } from "@/core/async/deadline";
import { createStore } from "@/core/createStore";
import { logFailure, tolerate } from "@/core/debugLog";
import { device } from "@/device";
import { isRecord, listFrom, recordFrom } from "@/wire/json";
import { accountSwitchedAway, backupAccount } from "../account";
import { getBackupBucketFolder } from "../bucket/session";
import { waitsForSpace } from "../bucket/space";
import { textAt } from "../files";
import { flushMediaLedger, isSettledInLedger, readMediaLedger } from "../journal/ledger";
import { qlog } from "../log";
import { getBackupDir } from "../names";
import { canTransferMediaNow, isBackupMediaIncluded, isVemmoDestination } from "../settings";
import { isPurgeOwed } from "../state/pendingPurges";
import { isMediaRestorePending } from "../state/restore";
import { untilPurged } from "../state/untilPurged";
import type { MediaFileRef } from "./paths";
import { collectExportableMedia, smallestFirst } from "./rows";
import { isMediaPassInFlight, sendMediaFile } from "./upload";

/**
 * How long the queue waits before another try, after each failure in a row. Then it waits for the
 * next start.
 */
const PAUSES_MS = [5_000, 30_000, 120_000];

export interface QueueState {
  account: string;
  /** Since the queue was started. */
  settled: number;
  left: number;
}

/** `undefined` while nothing is on its way. */
export const queueState = createStore<QueueState | undefined>(undefined);

interface Run {
  account: string;
  stopping: AbortController;
  waiting: MediaFileRef[];
  ended: Promise<void>;
}

let run: Run | undefined;

const manifestPath = (account: string) => `${getBackupDir()}/tiles_manifest_${account}.json`;

const isFilled = (value: unknown) => typeof value === "string" && value !== "";

const isFileRef = (entry: unknown): entry is MediaFileRef =>
  isRecord(entry) && isFilled(entry.localPath) && isFilled(entry.remoteName);

async function readManifest(account: string): Promise<MediaFileRef[]> {
  const { files } = recordFrom(await textAt(manifestPath(account)));
  return listFrom(files).filter(isFileRef);
}

async function pause(ms: number, signal: AbortSignal): Promise<void> {
  if (signal.aborted) return;
  await Promise.race([
    delay(ms),
    new Promise((resolve) => signal.addEventListener("abort", resolve, { once: true })),
  ]);
}

async function sendAll({ account, stopping: { signal }, waiting }: Run): Promise<void> {
  let [failures, settled] = [0, 0];
  for (let file = waiting[0]; file && !signal.aborted; file = waiting[0]) {
    queueState.set({ account, settled, left: waiting.length });
    if (accountSwitchedAway(account) || !isBackupMediaIncluded(account)) return;
    if (!(await canTransferMediaNow(account))) return;
    const { remoteName } = file;
    const sent = await sendMediaFile(file, account, signal);
    // A new list may have come in the meantime.
    const at = waiting.findIndex((other) => other.remoteName === remoteName);
    const taken = at < 0 ? [] : waiting.splice(at, 1);
    if (sent.outcome === "failed") {
      const ms = PAUSES_MS[failures++];
      // Where one doesn't fit on the server, the larger ones behind it don't either.
      if (sent.reason === "quota" || ms === undefined) {
        return qlog("queue: STANDING DOWN —", sent.reason);
      }
      waiting.push(...taken);
      await pause(ms, signal);
    } else {
      failures = 0;
      settled += 1;
    }
  }
}

/** Takes the place of the list that is under way; a file that is being sent goes on. */
function startBackupMediaQueue(account: string, files: readonly MediaFileRef[]): void {
  if (run?.account === account) {
    run.waiting.splice(0, run.waiting.length, ...files);
    return;
  }
  run?.stopping.abort();
  const next: Run = {
    account,
    stopping: new AbortController(),
    waiting: [...files],
    ended: Promise.resolve(),
  };
  run = next;
  async function work(): Promise<void> {
    try {
      await sendAll(next);
    } catch (error) {
      logFailure("Uploading media", error);
    } finally {
      if (run === next) {
        run = undefined;
        queueState.set(undefined);
      }
      // Written after the run was ended: a list that comes in while it still counts as under way
      // would wait for ever.
      await flushMediaLedger(account);
    }
  }
  next.ended = work();
}

/** Resolves once nothing of the account is on its way any more. */
export async function stopBackupMediaQueue(account: string): Promise<void> {
  if (run?.account !== account) return;
  run.stopping.abort();
  await run.ended;
}

/** What the last hand-over left, less what has been settled since. */
export async function readUnsettledManifest(account: string): Promise<MediaFileRef[]> {
  const [files, ledger] = await Promise.all([readManifest(account), readMediaLedger(account)]);
  return files.filter(({ remoteName }) => !isSettledInLedger(ledger, remoteName));
}

async function scan(account: string): Promise<MediaFileRef[]> {
  const [files, ledger] = await Promise.all([
    collectExportableMedia(account),
    readMediaLedger(account),
  ]);
  return smallestFirst(files.filter(({ remoteName }) => !isSettledInLedger(ledger, remoteName)));
}

async function handOver(account: string, mode: "scan" | "resume"): Promise<number> {
  const purged = untilPurged(account);
  const files = await (mode === "scan" ? scan(account) : readUnsettledManifest(account));
  if (files.length === 0 || purged.aborted) {
    await device.files.remove(manifestPath(account));
    return 0;
  }
  const entries = files.map(({ localPath, remoteName }) => ({ localPath, remoteName }));
  await device.files.write(
    manifestPath(account),
    JSON.stringify({ quon: account, files: entries }),
  );
  // Otherwise the list waits for a better line.
  if (!(await canTransferMediaNow(account)) || purged.aborted) return 0;
  startBackupMediaQueue(account, files);
  return files.length;
}

/**
 * Resolves with how many files were handed over. "scan" looks for them among the messages, "resume"
 * goes on with those that an earlier one has left.
 */
export async function startBackgroundMediaQueue(
  given?: string,
  mode: "scan" | "resume" = "scan",
): Promise<number> {
  const account = backupAccount(given);
  if (!account || !isBackupMediaIncluded(account) || isVemmoDestination(account)) return 0;
  if (isMediaRestorePending(account) || isMediaPassInFlight() || isPurgeOwed(account)) return 0;
  if (mode === "resume" && waitsForSpace("media", account)) return 0;
  if (!getBackupBucketFolder(account)) {
    qlog("queue: ABORT — no bucket folder");
    return 0;
  }
  return tolerate("Handing over media to upload", handOver(account, mode), 0);
}
