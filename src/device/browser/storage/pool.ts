import { AccessHandlePoolVFS } from "@journeyapps/wa-sqlite/src/examples/AccessHandlePoolVFS.js";
import { SQLITE_FULL, SQLITE_IOERR } from "@journeyapps/wa-sqlite/src/sqlite-constants.js";

/** A copy needs the most: its file, a journal, a log and a marker. */
const SPARE_FILES = 4;

/** An exception that crossed the engine would leave it in the middle of a write for good. */
function asResult(operation: () => number): number {
  try {
    return operation();
  } catch (error) {
    const isFull = error instanceof DOMException && error.name === "QuotaExceededError";
    return isFull ? SQLITE_FULL : SQLITE_IOERR;
  }
}

export class Pool extends AccessHandlePoolVFS {
  override jWrite(file: number, bytes: Uint8Array, offset: number): number {
    return asResult(() => super.jWrite(file, bytes, offset));
  }

  override jTruncate(file: number, size: number): number {
    return asResult(() => super.jTruncate(file, size));
  }

  override jSync(file: number, flags: number): number {
    return asResult(() => super.jSync(file, flags));
  }

  /** Until an emptied file is closed, the browser counts what it has held. Never rejects. */
  async letGo(): Promise<void> {
    try {
      await this.removeCapacity(this.getCapacity() - this.getSize());
      // Now, while there is room: the next start may find none, and couldn't open the database.
      await this.makeRoom();
    } catch (error) {
      // The next request that needs a file asks for room again, and says what is wrong.
      console.warn("Files of the database were not let go", error);
    }
  }

  async makeRoom(): Promise<void> {
    const lacking = this.getSize() + SPARE_FILES - this.getCapacity();
    if (lacking > 0) await this.addCapacity(lacking);
  }
}
