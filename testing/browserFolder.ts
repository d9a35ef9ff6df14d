/*
 * Runs the browser's database engine in a test, on files in memory that can fail as a disk does.
 * `startOn` puts a `Folder` where `navigator.storage` hands out its directory, and the pool and
 * SQLite reach the bytes through its handles. What a handle writes or truncates changes the
 * current bytes at once and is noted; a flush takes a copy of the file and empties the notes. From
 * that copy and those notes `afterPowerCut` builds what a disk might still hold.
 */
import { readFileSync } from "node:fs";
import { createRequire } from "node:module";
import { vi } from "vitest";
import { JoiningPool } from "@/device/browser/storage/joiningPool";
import { connectToEngine } from "@/device/database/client";
import { createEngineHost } from "@/device/database/host";
import { loadSqlite } from "@/device/database/module";
import type { DatabaseEngine } from "@/device/types";

const WASM = "@journeyapps/wa-sqlite/dist/mc-wa-sqlite.wasm";

/** A write, or a file's new size. */
type Change = { at: number; bytes: Uint8Array } | { size: number };

/** The files that a browser gives to a worker. */
export class Folder {
  readonly #files: Map<string, Uint8Array>;
  /** What is surely on the disk of each file, and what has been done to it since. */
  readonly #flushed = new Map<string, { bytes: Uint8Array; changes: Change[] }>();
  /**
   * In bytes, for all files together. Growth uses it up, and truncating gives it back.
   */
  spaceLeft = Number.POSITIVE_INFINITY;
  /**
   * Runs while the file is still as it was. The function it gets puts bytes at the same place of
   * another folder, such as a `copy`, so a test can leave half a write there.
   */
  beforeWrite = (_bytes: Uint8Array, _write: (folder: Folder, bytes: Uint8Array) => void) => {};

  constructor(files = new Map<string, Uint8Array>()) {
    this.#files = files;
    // What is there from the start counts as flushed, so no power cut takes it.
    for (const name of files.keys()) this.#flush(name);
  }

  /** Of what hasn't been flushed, the end is lost, and some of the writes ahead of it. `draw` gives numbers from 0 to 1. */
  afterPowerCut(draw: () => number): Folder {
    const left = new Folder();
    for (const [name, { bytes, changes }] of this.#flushed) {
      left.#files.set(name, bytes.slice());
      // With 5 changes and a draw of 0.5, the first 3 are candidates. Of these, a new size always
      // holds, while a write is dropped about one time in five.
      for (const change of changes.slice(0, Math.round(draw() * changes.length))) {
        if ("size" in change) left.#resize(name, change.size);
        else if (draw() < 0.8) left.#write(name, change.bytes, change.at);
      }
      left.#flush(name);
    }
    return left;
  }

  /** Cuts the file of the database back to its first pages. */
  shorten(pages: number): void {
    for (const [name, bytes] of this.#files) {
      const head = new TextDecoder().decode(bytes.subarray(0, 14));
      // The closing zero keeps out longer names that begin alike. One block precedes the pages, so
      // 3 pages leave 16,384 bytes.
      if (head === "/notes.sqlite\0") this.#resize(name, 4096 * (1 + pages));
    }
  }

  #flush(name: string): void {
    // Copied, because later writes change the current array in place.
    this.#flushed.set(name, { bytes: this.#bytesOf(name).slice(), changes: [] });
  }

  #note = (name: string, change: Change) => this.#flushed.get(name)?.changes.push(change);

  copy = () => new Folder(structuredClone(this.#files));
  getDirectoryHandle = async () => this;
  removeEntry = async (name: string) => void this.#files.delete(name);
  values = () => [...this.#files.keys()].map((name) => this.#handleOf(name));
  [Symbol.iterator] = () =>
    this.values()
      .map((handle) => [handle.name, handle])
      [Symbol.iterator]();

  async getFileHandle(name: string) {
    this.#files.set(name, new Uint8Array());
    this.#flush(name);
    return this.#handleOf(name);
  }

  #handleOf(name: string) {
    return {
      name,
      kind: "file",
      getFile: async () => ({ size: this.#bytesOf(name).length }),
      createSyncAccessHandle: async () => ({
        read: (into: Uint8Array, { at }: { at: number }) => {
          const found = this.#bytesOf(name).subarray(at, at + into.byteLength);
          // `into` may be a window on a larger buffer, so its offset counts. Near the end of the
          // file fewer bytes are found, and the rest of `into` stays untouched.
          new Uint8Array(into.buffer, into.byteOffset).set(found);
          return found.length;
        },
        write: (given: Uint8Array, { at }: { at: number }) => {
          const bytes = new Uint8Array(given.buffer, given.byteOffset, given.byteLength);
          this.beforeWrite(bytes, (folder, part) => folder.#write(name, part, at));
          // A copy, since the caller may use its memory again before the next flush.
          this.#note(name, { at, bytes: bytes.slice() });
          return this.#write(name, bytes, at);
        },
        truncate: (size: number) => {
          this.#takeRoom(name, size);
          this.#note(name, { size });
        },
        getSize: () => this.#bytesOf(name).length,
        flush: () => this.#flush(name),
        close() {},
      }),
    };
  }

  #bytesOf = (name: string) => this.#files.get(name) ?? new Uint8Array();

  #resize(name: string, size: number): Uint8Array {
    const resized = new Uint8Array(size);
    resized.set(this.#bytesOf(name).subarray(0, size));
    this.#files.set(name, resized);
    return resized;
  }

  #takeRoom(name: string, size: number): Uint8Array {
    const more = size - this.#bytesOf(name).length;
    // Thrown before anything changes: the file and the room left stay as they were.
    if (more > this.spaceLeft) throw new DOMException("The disk is full.", "QuotaExceededError");
    this.spaceLeft -= more;
    return this.#resize(name, size);
  }

  #write(name: string, bytes: Uint8Array, at: number): number {
    const old = this.#bytesOf(name);
    const end = at + bytes.length;
    // Ten bytes at 4090 of a 4096-byte file make it 4100 long. A gap before `at` is filled with
    // zeros.
    (end > old.length ? this.#takeRoom(name, end) : old).set(bytes, at);
    return bytes.length;
  }
}

/** The browser's own engine, on the files of that folder. */
export async function startOn(folder: Folder): Promise<DatabaseEngine> {
  // Has to stand before the pool looks for its directory.
  vi.stubGlobal("navigator", { storage: { getDirectory: async () => folder } });
  const wasmBinary = readFileSync(createRequire(import.meta.url).resolve(WASM));
  const sqlite = await loadSqlite({ wasmBinary });
  const vfs = new JoiningPool("databases");
  await vfs.isReady();
  vfs.serve(sqlite);
  const files = { read: vi.fn(), write: vi.fn() };
  const addSpareFiles = () => vfs.addSpareFiles();
  return connectToEngine(createEngineHost({ sqlite, vfs, files, addSpareFiles }));
}
