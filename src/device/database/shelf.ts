import {
  SQLITE_OK,
  SQLITE_OPEN_CREATE,
  SQLITE_OPEN_MAIN_DB,
  SQLITE_OPEN_READWRITE,
} from "@journeyapps/wa-sqlite/src/sqlite-constants.js";
import { DatabaseOpenError } from "../errors";
import { EngineError } from "./failures";
import type { Vfs } from "./module";

const SLICE_BYTES = 1024 * 1024;
const OPEN_FLAGS = SQLITE_OPEN_CREATE | SQLITE_OPEN_READWRITE | SQLITE_OPEN_MAIN_DB;
const LOG = "-wal";
const JOURNAL = "-journal";
const TRIAL = "trial";

/**
 * The databases of one file system, by name. The file system can't rename, so each name has two
 * places and an empty marker file that says the second is in use: a replacement is written to the
 * idle place and takes over when the marker flips, and a kill leaves the old one or the new one.
 */
export class Shelf {
  readonly #vfs: Vfs;
  readonly #answer = new DataView(new ArrayBuffer(8));
  /** The engine's own file ids are addresses, so ours count down from zero. */
  #lastFileId = 0;

  constructor(vfs: Vfs) {
    this.#vfs = vfs;
    this.#clear(TRIAL);
  }

  fileOf(name: string): string {
    return this.#placesOf(name).current;
  }

  size(name: string): number | undefined {
    const file = this.fileOf(name);
    if (!this.#exists(file)) return undefined;
    const size = this.#sizeOf(file);
    // A log keeps room of its own, and without its database it is worth nothing.
    return size > 0 && this.#exists(file + LOG) ? size + this.#sizeOf(file + LOG) : size;
  }

  replace(name: string, write: (file: string) => void): void {
    const { current, idle, marker } = this.#placesOf(name);
    this.#clear(idle);
    try {
      write(idle);
      if (this.#exists(marker)) this.#vfs.jDelete(marker, 1);
      else this.#withFile(marker, () => {});
    } catch (error) {
      this.#clear(idle);
      throw error;
    }
    this.#clear(current);
  }

  /** Browsers hide how full a disk is, so as much is written for a moment. */
  requireRoom(bytes: number): void {
    if (bytes === 0) return;
    const slice = new Uint8Array(Math.min(bytes, SLICE_BYTES));
    try {
      this.#withFile(TRIAL, (id) => {
        for (let offset = 0; offset < bytes; offset += SLICE_BYTES) {
          check(this.#vfs.jWrite(id, slice, offset));
        }
        // Closing it would write all of that to the disk.
        check(this.#vfs.jTruncate(id, 0));
      });
    } finally {
      this.#clear(TRIAL);
    }
  }

  copy(from: string, to: string): void {
    const source = this.fileOf(from);
    if (!this.#exists(source)) throw new DatabaseOpenError("storage", `${from} does not exist.`);
    this.replace(to, (target) => {
      this.#copyBytes(source, target);
      if (this.#exists(source + LOG)) this.#copyBytes(source + LOG, target + LOG);
    });
  }

  /** Fewer bytes only at the end. */
  read(name: string, at: number, length: number): Uint8Array<ArrayBuffer> {
    const file = this.fileOf(name);
    if (!this.#exists(file)) throw new DatabaseOpenError("storage", `${name} does not exist.`);
    const piece = new Uint8Array(Math.max(0, Math.min(length, this.#sizeOf(file) - at)));
    this.#withFile(file, (id) => check(this.#vfs.jRead(id, piece, at)));
    return piece;
  }

  write(name: string, at: number, piece: Uint8Array): void {
    this.#withFile(this.fileOf(name), (id) => check(this.#vfs.jWrite(id, piece, at)));
  }

  /** Says whether there was anything, be it half a replacement. */
  remove(name: string): boolean {
    const { current, idle, marker } = this.#placesOf(name);
    const wasThere = this.#exists(current) || this.#exists(idle);
    this.#clear(idle);
    this.#clear(current);
    this.#vfs.jDelete(marker, 1);
    return wasThere;
  }

  #placesOf(name: string) {
    // The engine's paths end at 64 characters, its own suffixes included.
    if (!/^\w[\w.-]{0,47}$/.test(name)) {
      throw new DatabaseOpenError("storage", "A database is named by a short, plain file name.");
    }
    const [second, marker] = [`${name}+2`, `${name}+moved`];
    return this.#exists(marker)
      ? { current: second, idle: name, marker }
      : { current: name, idle: second, marker };
  }

  #clear(file: string): void {
    for (const suffix of ["", LOG, JOURNAL]) this.#vfs.jDelete(file + suffix, 1);
  }

  #exists(file: string): boolean {
    check(this.#vfs.jAccess(file, 0, this.#answer));
    return this.#answer.getInt32(0, true) !== 0;
  }

  #sizeOf(file: string): number {
    return this.#withFile(file, (id) => {
      check(this.#vfs.jFileSize(id, this.#answer));
      return Number(this.#answer.getBigInt64(0, true));
    });
  }

  #copyBytes(from: string, to: string): void {
    const size = this.#sizeOf(from);
    const buffer = new Uint8Array(Math.min(size, SLICE_BYTES));
    this.#withFile(from, (source) =>
      this.#withFile(to, (target) => {
        for (let offset = 0; offset < size; offset += SLICE_BYTES) {
          const slice = buffer.subarray(0, size - offset);
          check(this.#vfs.jRead(source, slice, offset));
          check(this.#vfs.jWrite(target, slice, offset));
        }
      }),
    );
  }

  /** Creates the file when it is missing; closing flushes it. */
  #withFile<T>(file: string, use: (id: number) => T): T {
    const id = --this.#lastFileId;
    check(this.#vfs.jOpen(file, id, OPEN_FLAGS, this.#answer));
    try {
      return use(id);
    } finally {
      this.#vfs.jClose(id);
    }
  }
}

function check(result: number): void {
  if (result !== SQLITE_OK) throw new EngineError(result, "a database file could not be written");
}
