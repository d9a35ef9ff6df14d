/** What the companion app has taken of an account's mirror, and how long the mirror then stays. */

import { logFailure } from "@/core/debugLog";
import { backupPrefs } from "@/core/prefs/backupPrefs";
import { getAccurateTime } from "@/core/time/clock";
import { device } from "@/device";
import { numberFrom, textFrom } from "@/wire/fields";
import { backupAccount } from "../account";
import { discardVemmoExport, vemmoExportRoot, vemmoIncomingDir } from "../companionFolders";
import { qlog } from "../log";
import { isVemmoDestination } from "../settings";
import { RestoreOfferStore } from "../state/offerStore";
import { isRestoreInFlight } from "../state/restore";
import { readMirrorIndex } from "./mirrorIndex";

const WEEK_MS = 7 * 24 * 60 * 60 * 1000;

export interface VemmoAck {
  at: number;
  /** "ok" when the copy succeeded. */
  status: string;
  /** Of the mirror that was copied. */
  updatedAt: string;
}

export interface VemmoSyncState {
  acked: boolean;
  inSync: boolean;
  at: number;
  status: string;
  /** The mirror has gone since. */
  released?: true;
}

export function readVemmoAck(account?: string): VemmoAck | null {
  const ack = backupPrefs.vemmoAck.of(backupAccount(account)).get();
  if (!ack) return null;
  const { at, status, updatedAt } = ack;
  return { at: numberFrom(at), status: textFrom(status), updatedAt: textFrom(updatedAt) };
}

export async function readVemmoSyncState(given?: string): Promise<VemmoSyncState> {
  const account = backupAccount(given);
  const ack = readVemmoAck(account);
  if (!ack) return { acked: false, inSync: false, at: 0, status: "none" };
  const { at, status } = ack;
  const index = await readMirrorIndex(account);
  if (index) {
    const updatedAt = textFrom(index.updatedAt);
    return { acked: true, inSync: updatedAt !== "" && updatedAt === ack.updatedAt, at, status };
  }
  const isCopied = status === "ok";
  return { acked: true, inSync: isCopied, at, status, ...(isCopied && { released: true }) };
}

/** Both what the companion app may take and what it has sent. */
export async function discardVemmoCopies(account: string): Promise<void> {
  await discardVemmoExport(account);
  await device.files.remove(vemmoIncomingDir(account));
}

/** Of all files at any depth. */
async function factsOf(folder: string): Promise<{ bytes: number; modified: number }> {
  let [bytes, modified] = [0, 0];
  for (const entry of await device.files.list(folder)) {
    const facts = entry.isDirectory
      ? await factsOf(entry.path)
      : { bytes: entry.size, modified: entry.modified };
    bytes += facts.bytes;
    modified = Math.max(modified, facts.modified);
  }
  return { bytes, modified };
}

/**
 * Whether the mirror is still needed: also while the companion app has yet to take its copy, since
 * there would be no backup at all.
 */
async function isNeeded(account: string): Promise<boolean> {
  if (RestoreOfferStore.getPending(account) || isRestoreInFlight(account)) return true;
  return isVemmoDestination(account) && !(await readVemmoSyncState(account)).inSync;
}

/** Removes old mirrors; resolves with the bytes that it freed. */
export async function sweepVemmoExports(largestAge = WEEK_MS): Promise<number> {
  let freed = 0;
  try {
    for (const { name, path } of await device.files.list(vemmoExportRoot())) {
      const { bytes, modified } = await factsOf(path);
      if (modified === 0 || modified > getAccurateTime() - largestAge) continue;
      if (await isNeeded(name)) qlog("vemmo export: keeping", name);
      else {
        await device.files.remove(path);
        freed += bytes;
      }
    }
  } catch (error) {
    logFailure("Removing old mirrors", error);
  }
  if (freed > 0) qlog("vemmo export: sweep reclaimed", freed);
  return freed;
}
