/** What may still be stored as the disk fills up: first files have to stop, then words. The last of it is for those who read. */
import type { Store } from "./store";

/** On a full disk not even a deletion can be written down, and nothing would ever make space. */
const LEFT_TO_DATABASE = 256 * 1024 * 1024;
/** Of the places for files. What else runs on the machine needs some, too. */
const PLACES_LEFT = 1000;
/** Nobody would get what waits for him: that it was handed over is written down, and its deletion too. */
const LEFT_TO_READERS = LEFT_TO_DATABASE / 2;
const LEFT_TO_DELETIONS = LEFT_TO_READERS / 2;

/** For files. */
export const isDiskFull = ({ bytesFree, placesFree }: Store): boolean =>
  bytesFree() < LEFT_TO_DATABASE || placesFree() < PLACES_LEFT;

/**
 * For all else that people send. What was deleted in the database makes room there, though the disk stays as full. But all that
 * is written passes the database's log, which has to fit onto the disk too.
 */
export function isLeftToReaders({
  bytesFree,
  bytesReusable,
}: Pick<Store, "bytesFree" | "bytesReusable">): boolean {
  const free = bytesFree();
  return free < LEFT_TO_READERS && free + Math.min(free, bytesReusable()) < LEFT_TO_READERS;
}

/**
 * On the last of all, the database itself may not grow any more. A deletion passes the log too, and what lies there has to fit
 * into the database before the log can begin anew: otherwise nothing would ever make space again.
 */
export const leaveToDeletions = ({ db, bytesFree }: Store): void =>
  db.limitGrowth(bytesFree() - LEFT_TO_DELETIONS);
