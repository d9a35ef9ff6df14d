import { logFailure } from "@/core/debugLog";
import { getDB } from "./connection";
import { discardCopies, discardCopiesMadeSince } from "./copies";

// The engine zeroes a deleted row in its page, but the page as it was lives on in the log, in the
// file until the log is played into it, and in every copy made since the row was written.

export async function emptyLog(): Promise<void> {
  await (await getDB()).execute({ sql: "PRAGMA wal_checkpoint(TRUNCATE)" });
}

/** For deleted rows of which none is older than `writtenAt`. Never rejects. */
export async function wipeTraces(writtenAt: number): Promise<void> {
  try {
    await discardCopiesMadeSince(writtenAt);
    await emptyLog();
  } catch (error) {
    logFailure("Wiping the traces of deleted rows", error);
  }
}

/** For a wipe that isn't done while anything is left. */
export async function wipeAllTraces(): Promise<void> {
  await discardCopies();
  await emptyLog();
}
