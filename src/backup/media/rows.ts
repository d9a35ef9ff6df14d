/** Which messages' files belong into a backup. Sending, counting, mirroring and restoring share it. */
import { dbService } from "@/db";
import type { SqlParam } from "@/device";
import { typesWith } from "@/wire/messageTypes";
import { sizeAt } from "../files";
import { qlog } from "../log";
import { stays } from "../snapshot/tables";
import { runWithConcurrency } from "./concurrency";
import { type MediaFileRef, resolveMediaFiles } from "./paths";

/** Stickers come from the catalogue again, and stills are made anew from their files. */
export const BACKUP_MEDIA_TYPES = typesWith("ownsFiles");

export const BACKUP_MEDIA_ROW_FILTER = `${stays("messages")} AND isMsgDeleted IS NOT 1`;

const IS_ON_PHONE = `ifnull(isMediaAvailable, 1) = 1
  AND (isMine = 1 OR isMediaDownloaded = 1 OR isMediaDecrypted = 1) AND ifnull(isDeleted, 0) = 0`;

export interface MediaRow {
  created: string;
  conversationId: string;
  user: string | null;
  type: string;
  content: unknown;
}

export interface MediaItem extends MediaFileRef {
  /** When its message was made. */
  created: number;
}

async function selectMedia(account: string, condition: string): Promise<MediaRow[]> {
  const types = BACKUP_MEDIA_TYPES.map((type) => `'${type}'`).join(", ");
  const sql = `SELECT created, conversationId, user, type, content FROM messages INDEXED BY messages_byType
    WHERE isMessageFor = ? AND type IN (${types}) AND ${BACKUP_MEDIA_ROW_FILTER} AND ${condition}
    ORDER BY CAST(created AS INTEGER)`;
  const params: SqlParam[] = [account];
  return (await dbService.ExecuteQuery<MediaRow>("READ", sql, params)).rows;
}

/** Oldest first. */
export const selectEligibleMedia = (account: string): Promise<MediaRow[]> =>
  selectMedia(account, IS_ON_PHONE);

/** Includes files that aren't on this phone, since their containers are still wanted. */
export const selectLiveMedia = (account: string): Promise<MediaRow[]> =>
  selectMedia(account, "isDeleted IS NOT 1");

/** The rows' files in order. A file that two rows name comes twice. */
export function mediaItemsOf(rows: readonly MediaRow[]): MediaItem[] {
  return rows.flatMap((row) => {
    const { files, rejected } = resolveMediaFiles(row);
    if (files.length > 0 && rejected.length > 0) {
      qlog("media: partial resolve", { type: row.type, created: row.created, rejected });
    }
    return files.map((file) => ({ ...file, created: Number.parseInt(row.created, 10) || 0 }));
  });
}

/** Several messages may name a file. */
export const eachOnce = (items: readonly MediaItem[]): MediaItem[] => [
  ...new Map(items.map((item) => [item.remoteName, item])).values(),
];

/** The files to back up. */
export async function collectExportableMedia(account: string): Promise<MediaItem[]> {
  return eachOnce(mediaItemsOf(await selectEligibleMedia(account)));
}

const MEASURED_AT_ONCE = 50;

/**
 * The order in which files go up. An upload that breaks off begins anew, and a large one may never get through on a slow
 * line, or never fit: behind it, nothing newer would ever be backed up.
 */
export async function smallestFirst<File extends MediaFileRef>(
  files: readonly File[],
): Promise<File[]> {
  const measured: { file: File; size: number }[] = [];
  await runWithConcurrency([...files.entries()], MEASURED_AT_ONCE, async ([at, file]) => {
    measured[at] = { file, size: await sizeAt(file.localPath) };
  });
  return measured.sort((one, other) => one.size - other.size).map(({ file }) => file);
}
