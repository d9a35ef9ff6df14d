/**
 * Caches that only keep room. On a disk that is full to the last byte, they are given up one by one for what has to be
 * stored all the same. Files wouldn't do: Chromium forgets their sizes when it ends.
 */
const PIECES = ["reserve-1", "reserve-2", "reserve-3", "reserve-4"];
const CONTENT = "/room";
/** Less than the megabyte that Chromium wants for any file, so that no file takes the room that one gives up. */
const PIECE_BYTES = 256 * 1024;

/** Makes what isn't there, or no longer. Rejects where there is no room for it. */
export async function keepReserve(): Promise<void> {
  for (const name of PIECES) {
    const piece = await caches.open(name);
    // Not `match`: the room of an answer that the page still holds isn't free once that is deleted.
    if ((await piece.keys()).length > 0) continue;
    await piece.put(CONTENT, new Response(new Uint8Array(PIECE_BYTES)));
  }
}

/** False once there is none left. Its cache stays: one that is removed keeps its room while this page may still use it. */
async function giveUpPiece(): Promise<boolean> {
  for (const name of PIECES) if (await (await caches.open(name)).delete(CONTENT)) return true;
  return false;
}

/**
 * Repeats a write that has failed, as long as there is room to give up for it. False if it still fails. The error tells
 * nothing: where other apps have filled the disk, browsers name all kinds, and close the connection.
 */
export async function spendReserve(write: () => Promise<void>): Promise<boolean> {
  do {
    try {
      await write();
      return true;
    } catch {
      // A piece more may do.
    }
  } while (await giveUpPiece().catch(() => false));
  return false;
}
