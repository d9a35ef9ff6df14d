/** The media that a run uploads itself, before it leaves the rest to the queue. */
import { tolerate } from "@/core/debugLog";
import { accountSwitchedAway, backupAccount } from "../account";
import {
  compactMediaLedger,
  flushMediaLedger,
  isSettledInLedger,
  noteInMediaLedger,
  readMediaLedger,
} from "../journal/ledger";
import { qlog } from "../log";
import { canTransferMediaNow, isBackupMediaIncluded } from "../settings";
import { isRestoreInFlight } from "../state/restore";
import {
  encryptAndUploadMediaFile,
  getBackupMediaKey,
  type MediaUploadOutcome,
} from "./containers";
import type { MediaFileRef } from "./paths";
import { eachOnce, mediaItemsOf, selectEligibleMedia, smallestFirst } from "./rows";

/** A run shows its person an end before long. */
const BACKUP_MEDIA_PASS_LIMIT = 20;

const LEDGER_STATES = {
  uploaded: "done",
  skipped: "skipped",
  unprocessable: "unprocessable",
} as const;

export interface MediaPassCounts {
  uploaded: number;
  /** Rows without a file, and files that can't be sent. */
  skipped: number;
  failed: number;
}

export interface MediaPassStep {
  phase: "media";
  current: number;
  total: number;
}

/**
 * Sends one file, and notes what became of it unless it is to be tried again. The caller flushes
 * the ledger after the last file.
 */
export async function sendMediaFile(
  { localPath, remoteName }: MediaFileRef,
  account: string,
  signal?: AbortSignal,
): Promise<MediaUploadOutcome> {
  const key = await getBackupMediaKey(account);
  if (!key) return { outcome: "failed", reason: "no key" };
  const sent = await encryptAndUploadMediaFile(localPath, remoteName, key, account, signal);
  // Under a key that has been replaced meanwhile, nobody could open the container.
  if (key !== (await getBackupMediaKey(account))) return { outcome: "failed", reason: "no key" };
  if (sent.outcome !== "failed") {
    await noteInMediaLedger(account, remoteName, LEDGER_STATES[sent.outcome]);
  }
  return sent;
}

async function sendFirst(
  account: string,
  counts: MediaPassCounts,
  onProgress?: (step: MediaPassStep) => void,
  signal?: AbortSignal,
): Promise<void> {
  const [ledger, rows] = await Promise.all([
    readMediaLedger(account),
    selectEligibleMedia(account),
  ]);
  const filesOfRows = rows.map((row) => mediaItemsOf([row]));
  counts.skipped += filesOfRows.filter((files) => files.length === 0).length;
  const items = eachOnce(filesOfRows.flat());
  const waiting = items.filter(({ remoteName }) => !isSettledInLedger(ledger, remoteName));
  const batch = (await smallestFirst(waiting)).slice(0, BACKUP_MEDIA_PASS_LIMIT);
  const total = batch.length;
  if (total > 0) onProgress?.({ phase: "media", current: 0, total });

  for (const [index, file] of batch.entries()) {
    if (accountSwitchedAway(account) || !isBackupMediaIncluded(account)) break;
    if (!(await canTransferMediaNow(account))) break;
    if (signal?.aborted) return;
    const { outcome } = await sendMediaFile(file, account, signal);
    if (outcome === "failed") {
      counts.failed += 1;
      break;
    }
    counts[outcome === "uploaded" ? "uploaded" : "skipped"] += 1;
    onProgress?.({ phase: "media", current: index + 1, total });
  }
  if (rows.length > 0) {
    await tolerate("Compacting the media ledger", compactMediaLedger(account, items));
  }
}

/** The first failure ends the pass: the rest waits for the queue or the next run. */
export async function runMediaPass(
  given?: string,
  onProgress?: (step: MediaPassStep) => void,
  signal?: AbortSignal,
): Promise<MediaPassCounts> {
  const account = backupAccount(given);
  const counts = { uploaded: 0, skipped: 0, failed: 0 };
  if (!account || !isBackupMediaIncluded(account) || isRestoreInFlight(account)) return counts;
  if (!(await canTransferMediaNow(account))) return counts;
  if (!(await getBackupMediaKey(account))) {
    qlog("media: ABORT — no encryption key");
    return counts;
  }
  await tolerate("Uploading media", sendFirst(account, counts, onProgress, signal));
  await flushMediaLedger(account);
  return counts;
}

let isInFlight = false;

export const isMediaPassInFlight = (): boolean => isInFlight;

export async function uploadPendingMedia(
  account?: string,
  onProgress?: (step: MediaPassStep) => void,
  signal?: AbortSignal,
): Promise<MediaPassCounts> {
  isInFlight = true;
  try {
    return await runMediaPass(account, onProgress, signal);
  } finally {
    isInFlight = false;
  }
}
