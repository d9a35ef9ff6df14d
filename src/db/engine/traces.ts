import { logFailure } from "@/core/debugLog";
import { getDB } from "./connection";
import { discardCopiesMadeSince } from "./copies";

/**
 * The engine zeroes a deleted row in its page, but the page as it was lives on in the log, in the
 * file until the log is played into it, and in every copy made since `writtenAt`. Never rejects.
 */
export async function wipeTraces(writtenAt: number): Promise<void> {
  try {
    await discardCopiesMadeSince(writtenAt);
    await (await getDB()).execute({ sql: "PRAGMA wal_checkpoint(TRUNCATE)" });
  } catch (error) {
    logFailure("Wiping the traces of deleted rows", error);
  }
}
