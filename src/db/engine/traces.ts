import { EListners } from "@/core/channels";
import { logFailure } from "@/core/debugLog";
import { emitLocalEvent } from "@/core/events";
import { emptyLogOf, getDB } from "./connection";
import { discardCopies, discardCopiesMadeSince } from "./copies";

// The engine zeroes a deleted row in its page, but the page as it was lives on in the log, in the
// file until the log is played into it, and in every copy made since the row was written.

export async function emptyLog(): Promise<void> {
  await emptyLogOf(await getDB());
}

/** For deleted rows of which none is older than `writtenAt`. Never rejects. */
export async function wipeTraces(writtenAt: number): Promise<void> {
  try {
    await discardCopiesMadeSince(writtenAt);
    await emptyLog();
    emitLocalEvent(EListners.roomMade);
  } catch (error) {
    logFailure("Wiping the traces of deleted rows", error);
  }
}

/** For a wipe that isn't done while anything is left. */
export async function wipeAllTraces(): Promise<void> {
  await discardCopies();
  await emptyLog();
  emitLocalEvent(EListners.roomMade);
}
