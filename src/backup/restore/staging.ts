import { getAccurateTime } from "@/core/time/clock";
import { device } from "@/device";
import { qlog } from "../log";
import { getBackupDir } from "../names";

const KINDS = ["atlas", "trail"] as const;
type Kind = (typeof KINDS)[number];

const prefixOf = (kind: Kind, account: string) => `${kind}_restore_${account}_`;

/** A new path for a snapshot ("atlas") or a journal ("trail") that is to be restored. */
export function restoreStagingPath(kind: Kind, account: string): string {
  const ending = kind === "atlas" ? "sqlite" : "jsonl";
  return `${getBackupDir()}/${prefixOf(kind, account)}${getAccurateTime()}.${ending}`;
}

/** Removes what an interrupted restore has left; resolves with the number of files. */
export async function sweepRestoreStaging(account: string): Promise<number> {
  if (!account) return 0;
  const left = (await device.files.list(getBackupDir())).filter(({ name }) =>
    KINDS.some((kind) => name.startsWith(prefixOf(kind, account))),
  );
  await device.files.deleteLocalFiles(left.map(({ path }) => path));
  if (left.length > 0) {
    qlog("restore: cleared", left.length, "staging file(s) left by an interrupted run");
  }
  return left.length;
}
