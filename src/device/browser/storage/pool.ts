import { AccessHandlePoolVFS } from "@journeyapps/wa-sqlite/src/examples/AccessHandlePoolVFS.js";
import {
  SQLITE_FULL,
  SQLITE_IOERR,
  SQLITE_OK,
} from "@journeyapps/wa-sqlite/src/sqlite-constants.js";
import type { SqliteModule } from "../../database/module";
import { isDiskFull } from "../../errors";

/** A copy needs the most: its file, a journal, a log and a marker. */
const SPARE_FILES = 4;
/** Each file begins with its owner's name, and is free until that is written. */
const HEAD_BYTES = 4096;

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

export class Pool extends AccessHandlePoolVFS {
  /** Files that a full disk left half made. They are counted, and can't be used. */
  #halfMade = 0;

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

  override jWrite(file: number, bytes: Uint8Array, offset: number): number {
    return asResult(() => {
      const isWhole = super.jWrite(file, bytes, offset) === SQLITE_OK;
      // Not every browser throws on a full disk: some only write less.
      return isWhole ? SQLITE_OK : SQLITE_FULL;
    });
  }

  override jTruncate(file: number, size: number): number {
    return asResult(() => super.jTruncate(file, size));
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
