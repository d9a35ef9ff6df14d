import { device } from "@/device";
import { textFrom } from "@/wire/fields";
import { listFrom, recordFrom } from "@/wire/json";
import { qlog } from "../log";
import { BACKUP_DOWNLOAD_TIMEOUT_MS, inBucket, listBucket, withTransferTimeout } from "./transfer";

export interface DeletionReply {
  status: "ok" | "failed";
  deleted: number;
  failed: number;
  /** The folder could not be listed, so something may be left in it. */
  listFailed: boolean;
  /** Why it failed; "access denied" when the session doesn't allow it. */
  data?: string;
}

const AT_ONCE = 8;

/**
 * Deletes the objects that a manifest names, `{quon, keys: {key, name}[], prefix?}`, and then all
 * that still lies under its prefix. The manifest stays. Once it is called off, nothing more goes.
 */
export async function deleteBackupObjects(
  account: string,
  manifestPath: string,
  isCalledOff = () => false,
): Promise<DeletionReply> {
  const result: DeletionReply = { status: "ok", deleted: 0, failed: 0, listFailed: false };

  async function remove(key: string): Promise<void> {
    const reply = await withTransferTimeout(
      (signal) =>
        inBucket("delete", account, key, async (place) =>
          isCalledOff()
            ? { status: "failed", data: "stopped" }
            : device.backupFiles.deleteBackupObject(place, signal),
        ),
      BACKUP_DOWNLOAD_TIMEOUT_MS,
      "delete",
    );
    if (reply === undefined) result.data = "no bucket credentials";
    else if (reply === "timed-out") result.data = reply;
    else if (reply.status === "failed") result.data = reply.data;
    else {
      result.deleted += 1;
      return;
    }
    result.failed += 1;
  }

  async function removeAll(keys: readonly string[]): Promise<void> {
    for (let at = 0; at < keys.length; at += AT_ONCE) {
      await Promise.all(keys.slice(at, at + AT_ONCE).map(remove));
      // The remaining deletions would meet the same answer.
      if (result.failed === 0) continue;
      result.failed += Math.max(0, keys.length - at - AT_ONCE);
      return;
    }
  }

  const manifest = recordFrom(await device.files.readText(manifestPath));
  await removeAll(listFrom(manifest.keys).map((entry) => textFrom(recordFrom(entry).key)));
  const prefix = textFrom(manifest.prefix);
  if (prefix && result.failed === 0) {
    const left = await listBucket("delete", account, prefix);
    result.listFailed = left === undefined;
    await removeAll(left ?? []);
  }
  if (result.failed > 0) result.status = "failed";
  qlog("delete: objects", result);
  return result;
}
