/** Whether the phone has space for a mirror, and for the copy that the companion app takes of it. */
import { MEGABYTE } from "@/core/helpers/files";
import { device } from "@/device";
import { BACKUP_DB_OBJECT } from "@/wire/objects";
import { vemmoExportDir } from "../companionFolders";
import { sizeAt } from "../files";
import { mediaObjectPath } from "../media/containers";
import { collectExportableMedia } from "../media/rows";
import { BACKUP_TRAIL_OBJECT } from "../names";
import { isBackupMediaIncluded } from "../settings";

export const LEAST_FREE_BYTES = 200 * MEGABYTE;
const HEADROOM_SHARE = 0.1;
const FIRST_DATABASE_BYTES = 64 * MEGABYTE;
/** A history grows from one snapshot to the next. */
const DATABASE_GROWTH = 1.25;

export const megabytes = (bytes: number) => Math.round(bytes / MEGABYTE);

export interface FreeSpaceCheck {
  ok: boolean;
  free: number;
  required: number;
  headroom: number;
  shortfall: number;
  /** The phone doesn't say how much space it has, which counts as enough. */
  unknown: boolean;
}

export async function checkFreeSpace(required: number): Promise<FreeSpaceCheck> {
  const free = await device.files.freeBytes().catch(() => 0);
  const headroom = Math.max(LEAST_FREE_BYTES, Math.round(required * HEADROOM_SHARE));
  const unknown = free <= 0;
  const shortfall = unknown ? 0 : Math.max(0, required + headroom - free);
  return { ok: shortfall === 0, free, required, headroom, shortfall, unknown };
}

export interface MirrorWorkEstimate {
  dbBytes: number;
  /** Of the files that the mirror lacks. */
  mediaBytes: number;
  mediaCount: number;
  /** What is to be written. */
  totalBytes: number;
  existingBytes: number;
}

export async function estimateMirrorWork(account: string): Promise<MirrorWorkEstimate> {
  const folder = vemmoExportDir(account);
  let [mediaBytes, mediaCount] = [0, 0];
  let existingBytes = await sizeAt(`${folder}/${BACKUP_TRAIL_OBJECT}`);
  const media = isBackupMediaIncluded(account) ? await collectExportableMedia(account) : [];
  for (const { localPath, remoteName } of media) {
    const local = await sizeAt(localPath);
    const mirrored = local && (await sizeAt(`${folder}/${mediaObjectPath(remoteName)}`));
    existingBytes += mirrored;
    if (local === 0 || mirrored > 0) continue;
    mediaBytes += local;
    mediaCount += 1;
  }
  const lastSnapshot = await sizeAt(`${folder}/${BACKUP_DB_OBJECT}`);
  const dbBytes = lastSnapshot ? Math.round(lastSnapshot * DATABASE_GROWTH) : FIRST_DATABASE_BYTES;
  return { dbBytes, mediaBytes, mediaCount, totalBytes: dbBytes + mediaBytes, existingBytes };
}
