import { deleteRows, insertRow, readRows } from "../../engine/execute";

/** A file that is being destroyed, kept so that a wipe which a kill cut short can be finished. */
export interface PendingWipe {
  /** Names the wipe: the id of the message, and for one picture of an album its path too. */
  created: string;
  type: string;
  /** The file's full path. */
  content: string;
}

/** Begins the names of notes on the files of removed messages, which `delete/files.ts` sees to. */
export const REMOVED = "removed:";

export async function addMediaUpdates({ created, type, content }: PendingWipe): Promise<void> {
  await insertRow("mediaUpdates", { created, type, content }, { onConflict: "replace" });
}

export async function removeMediaUpdate(created: string): Promise<void> {
  await deleteRows("mediaUpdates", { created });
}

export function getPendingMediaUpdates(): Promise<PendingWipe[]> {
  return readRows(
    `SELECT created, type, content FROM mediaUpdates WHERE created NOT GLOB '${REMOVED}*'`,
  );
}
