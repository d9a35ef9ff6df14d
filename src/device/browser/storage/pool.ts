import { AccessHandlePoolVFS } from "@journeyapps/wa-sqlite/src/examples/AccessHandlePoolVFS.js";
import {
  SQLITE_FULL,
  SQLITE_IOERR,
  SQLITE_OK,
  SQLITE_OPEN_MAIN_DB,
  SQLITE_OPEN_WAL,
} from "@journeyapps/wa-sqlite/src/sqlite-constants.js";
import type { SqliteModule } from "../../database/module";
import { isDiskFull } from "../../errors";

/** A copy needs the most: its file, a journal, a log and a marker. */
const SPARE_FILES = 4;
/** Each file begins with its owner's name, and is free until that is written. */
const HEAD_BYTES = 4096;
/** What a log keeps for itself. Chromium counts a megabyte for each open file that holds anything. */
const LOG_BYTES = 1024 * 1024 - HEAD_BYTES;

/** An exception that crossed the engine would leave it in the middle of a write for good. */
function asResult(operation: () => number): number {
  try {
    return operation();
  } catch (error) {
    return isDiskFull(error) ? SQLITE_FULL : SQLITE_IOERR;
  }
}

/** At the start, a file that a full disk left half made would want the space that it lacked. */
async function dropHalfMade(folderName: string): Promise<void> {
  const top = await navigator.storage.getDirectory();
  const folder = await top.getDirectoryHandle(folderName, { create: true });
  const looks: Promise<void>[] = [];
  for await (const entry of folder.values()) {
    if (entry.kind !== "file") continue;
    looks.push(
      entry.getFile().then(async ({ size }) => {
        if (size < HEAD_BYTES) await folder.removeEntry(entry.name);
      }),
    );
  }
  await Promise.allSettled(looks);
}

/**
 * On a disk that is full to the last byte, its owner still has to get past the lock, and to erase something. Both write to
 * a database, so its log keeps room of its own, and can always be emptied: see `makeRoomFor`.
 */
export class Pool extends AccessHandlePoolVFS {
  /** Files that a full disk left half made. They are counted, and can't be used. */
  #halfMade = 0;
  /** The last opened file of each database. */
  readonly #databases = new Map<string, number>();
  /** The file of each open log's database. */
  readonly #logs = new Map<number, number | undefined>();
  readonly #answer = new DataView(new ArrayBuffer(8));

  /** The files are opened while the engine still loads. */
  constructor(folder: string) {
    super(folder, undefined);
  }

  /** Before the engine's first call. */
  serve(sqlite: SqliteModule): void {
    this._module = sqlite;
  }

  override async isReady(): Promise<boolean> {
    await dropHalfMade(this.name);
    return super.isReady();
  }

  override getCapacity(): number {
    return super.getCapacity() - this.#halfMade;
  }

  override async addCapacity(files: number): Promise<number> {
    for (let added = 0; added < files; added++) {
      const before = super.getCapacity();
      try {
        await super.addCapacity(1);
      } catch (error) {
        this.#halfMade += super.getCapacity() - before;
        throw error;
      }
    }
    return files;
  }

  override jOpen(name: string, file: number, flags: number, outFlags: DataView): number {
    const result = super.jOpen(name, file, flags, outFlags);
    if (result !== SQLITE_OK) return result;
    if (flags & SQLITE_OPEN_MAIN_DB) this.#databases.set(name, file);
    if (flags & SQLITE_OPEN_WAL) {
      this.#logs.set(file, this.#databases.get(name.replace(/-wal$/, "")));
      // Where there is no room yet, the next start tries again.
      this.#growTo(file, LOG_BYTES);
    }
    return result;
  }

  override jClose(file: number): number {
    this.#logs.delete(file);
    return super.jClose(file);
  }

  override jWrite(file: number, bytes: Uint8Array, offset: number): number {
    return asResult(() => {
      const isWhole = super.jWrite(file, bytes, offset) === SQLITE_OK;
      // Not every browser throws on a full disk: some only write less.
      return isWhole ? SQLITE_OK : SQLITE_FULL;
    });
  }

  override jTruncate(file: number, size: number): number {
    const result = asResult(() => super.jTruncate(file, size));
    // It grows by zeros: nothing of what was in it comes back.
    if (result === SQLITE_OK && this.#logs.has(file)) this.#growTo(file, LOG_BYTES);
    return result;
  }

  /**
   * For a log's next commit, after which the database has so many bytes. If its file took them only when the log is emptied,
   * that could fail for ever, and nobody could write any more.
   */
  protected makeRoomFor(log: number, bytes: number): number {
    const database = this.#logs.get(log);
    return database === undefined ? SQLITE_OK : this.#growTo(database, bytes);
  }

  #growTo(file: number, bytes: number): number {
    return asResult(() => {
      this.jFileSize(file, this.#answer);
      const isLongEnough = this.#answer.getBigInt64(0, true) >= bytes;
      return isLongEnough ? SQLITE_OK : super.jTruncate(file, bytes);
    });
  }

  override jSync(file: number, flags: number): number {
    return asResult(() => super.jSync(file, flags));
  }

  /** Until an emptied file is closed, the browser counts its old size. Never rejects. */
  async letGo(): Promise<void> {
    try {
      await this.removeCapacity(this.getCapacity() - this.getSize());
    } catch (error) {
      console.warn("Files of the database were not let go", error);
    }
  }

  async addSpareFiles(): Promise<void> {
    const lacking = this.getSize() + SPARE_FILES - this.getCapacity();
    if (lacking > 0) await this.addCapacity(lacking);
  }
}
