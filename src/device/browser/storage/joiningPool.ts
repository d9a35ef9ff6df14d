import { SQLITE_OK, SQLITE_OPEN_WAL } from "@journeyapps/wa-sqlite/src/sqlite-constants.js";
import { Pool } from "./pool";

/** Each page comes to the log as two writes: its head, and the page itself. */
const HEAD_BYTES = 24;
const PAGE_BYTES = 4096;
const FRAME_BYTES = HEAD_BYTES + PAGE_BYTES;
const ROOM_BYTES = 64 * FRAME_BYTES;
/** Of the log itself, ahead of its first page. */
const LOG_HEAD_BYTES = 32;
/** The engine may flush in the middle of a page, where a sector ends. The rest of it is no head. */
const SECTOR_BYTES = 4096;

/** Whole pages with their heads, which follow one another in a log. */
interface Run {
  readonly bytes: Uint8Array;
  start: number;
  length: number;
  endsCommit: boolean;
}

/** The head of a commit's last page tells how many pages the database has now; the others say 0. */
const pagesAfter = (head: Uint8Array) => new DataView(head.buffer, head.byteOffset).getUint32(4);
const endsCommit = (head: Uint8Array) => pagesAfter(head) > 0;

/**
 * Each write is a call to the browser's own process, so a commit's pages are held and written to
 * the log together, with the last one at the latest. Held pages are therefore part of no commit: a
 * kill may take them, and nothing in another file counts on them.
 */
export class JoiningPool extends Pool {
  /** By the ids of the open logs. */
  readonly #runs = new Map<number, Run>();

  override jOpen(name: string, file: number, flags: number, outFlags: DataView): number {
    if (flags & SQLITE_OPEN_WAL) {
      const bytes = new Uint8Array(ROOM_BYTES);
      this.#runs.set(file, { bytes, start: 0, length: 0, endsCommit: false });
    }
    return super.jOpen(name, file, flags, outFlags);
  }

  override jClose(file: number): number {
    this.#runs.delete(file);
    return super.jClose(file);
  }

  /** The engine reads a head, a page or both, so all of it is held or none. */
  override jRead(file: number, into: Uint8Array, offset: number): number {
    const run = this.#runs.get(file);
    const from = offset - (run?.start ?? 0);
    if (!run || from < 0 || from + into.length > run.length) {
      return super.jRead(file, into, offset);
    }
    into.set(run.bytes.subarray(from, from + into.length));
    return SQLITE_OK;
  }

  override jWrite(file: number, bytes: Uint8Array, offset: number): number {
    const run = this.#runs.get(file);
    return run
      ? this.#join(run, file, bytes.subarray(), offset)
      : super.jWrite(file, bytes, offset);
  }

  override jTruncate(file: number, size: number): number {
    return this.#letOut(file) || super.jTruncate(file, size);
  }

  override jSync(file: number, flags: number): number {
    return this.#letOut(file) || super.jSync(file, flags);
  }

  #join(run: Run, file: number, bytes: Uint8Array, offset: number): number {
    const isHead = bytes.length === HEAD_BYTES;
    const isWhereHeadsAre = (offset - LOG_HEAD_BYTES) % FRAME_BYTES === 0;
    if (isHead && isWhereHeadsAre && endsCommit(bytes)) {
      const pages = pagesAfter(bytes);
      const failure = this.makeRoomFor(file, pages * PAGE_BYTES);
      if (failure && pages > this.#pagesBefore(file, offset)) {
        run.length = 0;
        return failure;
      }
    }
    const follows = run.length > 0 && offset === run.start + run.length;
    if (!follows || run.length + bytes.length > ROOM_BYTES) {
      const failure = this.#letOut(file);
      if (failure) return failure;
      // The head of a commit's last page may also come alone, to replace the one that is there.
      const begins = isHead && offset % SECTOR_BYTES !== 0 && !endsCommit(bytes);
      if (!begins) return super.jWrite(file, bytes, offset);
      run.start = offset;
    }
    run.bytes.set(bytes, run.length);
    run.length += bytes.length;
    if (!isHead && run.endsCommit) return this.#letOut(file);
    run.endsCommit = isHead && endsCommit(bytes);
    return SQLITE_OK;
  }

  /**
   * How many pages the database had after the commit before the one that ends here. Its file may have no room for
   * them where an earlier release wrote them. Then a commit that adds none still goes through, or nobody would get past
   * the lock.
   */
  #pagesBefore(file: number, end: number): number {
    const head = new Uint8Array(HEAD_BYTES);
    for (let at = end - FRAME_BYTES; at > 0; at -= FRAME_BYTES) {
      this.jRead(file, head, at);
      if (endsCommit(head)) return pagesAfter(head);
    }
    return 0;
  }

  /** After a failure the engine takes the whole transaction back, and with it all that was held. */
  #letOut(file: number): number {
    const run = this.#runs.get(file);
    if (!run?.length) return SQLITE_OK;
    const bytes = run.bytes.subarray(0, run.length);
    run.length = 0;
    return super.jWrite(file, bytes, run.start);
  }
}
