/** What the backup's files and objects are called. Backups that exist hold these names. */
import { device } from "@/device";

/** The folder on the phone for snapshots, journals and whatever is under way. */
export const getBackupDir = (): string => `${device.files.folders.documents}/yarvobackup`;

/** In the account's folder on the server, beside the snapshot. */
export const BACKUP_TRAIL_OBJECT = "trail.jsonl";
/** Nothing writes this object yet. A purge deletes it, so that a later release may write it. */
export const BACKUP_EXTRA_OBJECT = "extra.bin";
