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

  async makeRoom(): Promise<void> {
    const lacking = this.getSize() + SPARE_FILES - this.getCapacity();
    if (lacking > 0) await this.addCapacity(lacking);
  }
}
