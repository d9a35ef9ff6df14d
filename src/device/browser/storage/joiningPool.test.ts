import { readFileSync } from "node:fs";
import { createRequire } from "node:module";
import { expect, test, vi } from "vitest";
import { connectToEngine } from "../../database/client";
import { createEngineHost } from "../../database/host";
import { loadSqlite } from "../../database/module";
import { SqlErrorCode } from "../../errors";
import type { DatabaseConnection, SqlStatement } from "../../types";
import { JoiningPool } from "./joiningPool";

const WASM = "@journeyapps/wa-sqlite/dist/mc-wa-sqlite.wasm";
const KEY = "ab".repeat(32);

/** The files that a browser gives to a worker. */
class Folder {
  readonly #files: Map<string, Uint8Array>;
  spaceLeft = Number.POSITIVE_INFINITY;
  beforeWrite = (_bytes: Uint8Array, _write: (folder: Folder, bytes: Uint8Array) => void) => {};

  constructor(files = new Map<string, Uint8Array>()) {
    this.#files = files;
  }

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
          new Uint8Array(into.buffer, into.byteOffset).set(found);
          return found.length;
        },
        write: (given: Uint8Array, { at }: { at: number }) => {
          const bytes = new Uint8Array(given.buffer, given.byteOffset, given.byteLength);
          this.beforeWrite(bytes, (folder, part) => folder.#write(name, part, at));
          return this.#write(name, bytes, at);
        },
        truncate: (size: number) => this.#resize(name, size),
        getSize: () => this.#bytesOf(name).length,
        flush() {},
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

  #write(name: string, bytes: Uint8Array, at: number): number {
    const old = this.#bytesOf(name);
    const more = Math.max(0, at + bytes.length - old.length);
    if (more > this.spaceLeft) throw new DOMException("The disk is full.", "QuotaExceededError");
    this.spaceLeft -= more;
    (more > 0 ? this.#resize(name, old.length + more) : old).set(bytes, at);
    return bytes.length;
  }
}

async function openOn(folder: Folder): Promise<DatabaseConnection> {
  vi.stubGlobal("navigator", { storage: { getDirectory: async () => folder } });
  const wasmBinary = readFileSync(createRequire(import.meta.url).resolve(WASM));
  const sqlite = await loadSqlite({ wasmBinary });
  const vfs = new JoiningPool("databases");
  await vfs.isReady();
  vfs.serve(sqlite);
  const files = { read: vi.fn(), write: vi.fn() };
  return connectToEngine(createEngineHost({ sqlite, vfs, files })).open("notes.sqlite", KEY);
}

/** With the small cache, pages are written to the log, and read back, long before their commit. */
const CACHES = [8, 2000];

async function openNotes(folder: Folder, cache: number): Promise<DatabaseConnection> {
  const db = await openOn(folder);
  await db.execute({ sql: `PRAGMA cache_size=${cache}` });
  await db.execute({ sql: "CREATE TABLE notes (round INTEGER, body TEXT UNIQUE)" });
  return db;
}

const ROWS = 40;
const write = (round: number): SqlStatement[] =>
  Array.from({ length: ROWS }, (_, row) => ({
    sql: "INSERT INTO notes VALUES (?, ?)",
    params: [round, `${(row * 7) % ROWS} ${round} ${"x".repeat(1500)}`],
  }));

async function roundsIn(db: DatabaseConnection): Promise<number[]> {
  const sql = "SELECT round, count(*) AS n FROM notes GROUP BY round";
  const { rows } = await db.execute<{ round: number; n: number }>({ sql });
  expect(rows.filter(({ n }) => n !== ROWS)).toEqual([]);
  return rows.map(({ round }) => round);
}

test.each(CACHES)(
  "a kill in any write leaves each answered commit, and no half (%i)",
  async (cache) => {
    const folder = new Folder();
    const db = await openNotes(folder, cache);
    await db.execute({ sql: "PRAGMA wal_autocheckpoint=150" });
    const left: { killed: Folder; answered: number }[] = [];
    let answered = 0;
    let writes = 0;
    folder.beforeWrite = (bytes, writeTo) => {
      if (++writes % 19 !== 0) return;
      const killed = folder.copy();
      writeTo(killed, bytes.subarray(0, (bytes.length * (writes % 5)) / 4));
      left.push({ killed, answered });
    };
    while (answered < 8) {
      await db.transaction(write(answered + 1));
      answered++;
    }
    left.push({ killed: folder.copy(), answered });

    for (const { killed, answered } of left) {
      const found = await openOn(killed);
      expect((await found.execute({ sql: "PRAGMA integrity_check" })).rows).toEqual([
        { integrity_check: "ok" },
      ]);
      expect((await roundsIn(found)).length).toBeGreaterThanOrEqual(answered);
    }
  },
);

test.each(CACHES)(
  "a disk that fills up in a commit is reported, and can be read (%i)",
  async (cache) => {
    const folder = new Folder();
    const db = await openNotes(folder, cache);
    await db.transaction(write(0));
    const rounds = [0];
    for (const [index, room] of [0, 10_000, 60_000].entries()) {
      const round = index + 1;
      folder.spaceLeft = room;
      // This transaction is undone before its first pages have met the full disk.
      const doomed = [...write(round).slice(0, 12), ...write(0)];
      await expect(db.transaction(doomed)).rejects.toThrow();
      expect(await roundsIn(db)).toEqual(rounds);
      await expect(db.transaction(write(round))).rejects.toMatchObject({
        code: SqlErrorCode.quota,
      });
      expect(await roundsIn(db)).toEqual(rounds);
      folder.spaceLeft = Number.POSITIVE_INFINITY;
      await db.transaction(write(round));
      rounds.push(round);
    }
    expect(await roundsIn(await openOn(folder.copy()))).toEqual(rounds);
  },
);
