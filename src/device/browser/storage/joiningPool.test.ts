import { readFileSync } from "node:fs";
import { createRequire } from "node:module";
import { expect, test, vi } from "vitest";
import { connectToEngine } from "../../database/client";
import { createEngineHost } from "../../database/host";
import { loadSqlite } from "../../database/module";
import { SqlErrorCode } from "../../errors";
import type { DatabaseConnection, DatabaseEngine, SqlStatement } from "../../types";
import { JoiningPool } from "./joiningPool";

const WASM = "@journeyapps/wa-sqlite/dist/mc-wa-sqlite.wasm";
const KEY = "ab".repeat(32);

/** A write, or a file's new size. */
type Change = { at: number; bytes: Uint8Array } | { size: number };

/** The files that a browser gives to a worker. */
class Folder {
  readonly #files: Map<string, Uint8Array>;
  /** What is surely on the disk of each file, and what has been done to it since. */
  readonly #flushed = new Map<string, { bytes: Uint8Array; changes: Change[] }>();
  spaceLeft = Number.POSITIVE_INFINITY;
  beforeWrite = (_bytes: Uint8Array, _write: (folder: Folder, bytes: Uint8Array) => void) => {};

  constructor(files = new Map<string, Uint8Array>()) {
    this.#files = files;
    for (const name of files.keys()) this.#flush(name);
  }

  /** Of what hasn't been flushed, the end is lost, and some of the writes ahead of it. `draw` gives numbers from 0 to 1. */
  afterPowerCut(draw: () => number): Folder {
    const left = new Folder();
    for (const [name, { bytes, changes }] of this.#flushed) {
      left.#files.set(name, bytes.slice());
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
      if (head === "/notes.sqlite\0") this.#resize(name, 4096 * (1 + pages));
    }
  }

  #flush(name: string): void {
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
          new Uint8Array(into.buffer, into.byteOffset).set(found);
          return found.length;
        },
        write: (given: Uint8Array, { at }: { at: number }) => {
          const bytes = new Uint8Array(given.buffer, given.byteOffset, given.byteLength);
          this.beforeWrite(bytes, (folder, part) => folder.#write(name, part, at));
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
    if (more > this.spaceLeft) throw new DOMException("The disk is full.", "QuotaExceededError");
    this.spaceLeft -= more;
    return this.#resize(name, size);
  }

  #write(name: string, bytes: Uint8Array, at: number): number {
    const old = this.#bytesOf(name);
    const end = at + bytes.length;
    (end > old.length ? this.#takeRoom(name, end) : old).set(bytes, at);
    return bytes.length;
  }
}

async function startOn(folder: Folder): Promise<DatabaseEngine> {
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

const openOn = async (folder: Folder) => (await startOn(folder)).open("notes.sqlite", KEY);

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
  "a power cut leaves each answered commit, and a database that goes on growing (%i)",
  async (cache) => {
    let seed = cache;
    const draw = () => {
      seed = (seed * 16_807) % 2_147_483_647;
      return seed / 2_147_483_647;
    };
    const folder = new Folder();
    const db = await openNotes(folder, cache);
    await db.execute({ sql: "PRAGMA wal_autocheckpoint=150" });
    const left: { cut: Folder; answered: number }[] = [];
    let answered = 0;
    folder.beforeWrite = () => {
      if (draw() < 0.01) left.push({ cut: folder.afterPowerCut(draw), answered });
    };
    while (answered < 8) {
      await db.transaction(write(answered + 1));
      answered++;
      if (answered % 3 === 0) await db.execute({ sql: "PRAGMA wal_checkpoint(TRUNCATE)" });
    }

    expect(left.length).toBeGreaterThan(5);
    for (const { cut, answered } of left) {
      const found = await openOn(cut);
      const rounds = await roundsIn(found);
      expect(rounds.length).toBeGreaterThanOrEqual(answered);
      for (const round of [101, 102, 103]) await found.transaction(write(round));
      await found.copyTo("copy.sqlite");
      const again = await openOn(cut.copy());
      expect((await again.execute({ sql: "PRAGMA integrity_check" })).rows).toEqual([
        { integrity_check: "ok" },
      ]);
      expect(await roundsIn(again)).toEqual([...rounds, 101, 102, 103]);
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

test("whoever finds the disk full to the last byte still gets in, and makes room by erasing", async () => {
  let folder = new Folder();
  const db = await openNotes(folder, 2000);
  await db.transaction([{ sql: "CREATE TABLE guesses AS SELECT 0 AS count" }]);
  folder.spaceLeft = 6_000_000;
  let rounds = 0;
  const fill = async () => {
    for (;;) await db.transaction(write(++rounds));
  };
  await expect(fill()).rejects.toMatchObject({ code: SqlErrorCode.quota });

  for (let start = 1; start <= 3; start++) {
    folder = folder.copy();
    // Something else has taken what was left.
    folder.spaceLeft = 0;
    const restarted = await openOn(folder);
    const guess = { sql: "UPDATE guesses SET count = count + 1" };
    for (let guesses = 0; guesses < 500; guesses++) await restarted.transaction([guess]);
    await expect(restarted.transaction(write(++rounds))).rejects.toThrow();
    const erase = { sql: "DELETE FROM notes WHERE round = ?", params: [start] };
    await restarted.transaction([erase]);
    await restarted.transaction(write(++rounds));
    await restarted.execute({ sql: "PRAGMA wal_checkpoint(TRUNCATE)" });
  }
});

test("a full phone whose database had no room ahead of its log still takes what needs no more", async () => {
  const folder = new Folder();
  const db = await openNotes(folder, 2000);
  await db.transaction([{ sql: "CREATE TABLE guesses AS SELECT 0 AS count" }, ...write(1)]);
  const earlier = folder.copy();
  earlier.shorten(1);
  earlier.spaceLeft = 0;
  const found = await openOn(earlier);
  await found.transaction([{ sql: "UPDATE guesses SET count = count + 1" }]);
  await expect(found.transaction(write(2))).rejects.toMatchObject({ code: SqlErrorCode.quota });
  await found.transaction([{ sql: "DELETE FROM notes" }]);
  earlier.spaceLeft = Number.POSITIVE_INFINITY;
  await found.transaction(write(3));
  expect(await roundsIn(await openOn(earlier.copy()))).toEqual([3]);
});

test("a lost database isn't taken for one by the room of its log", async () => {
  const folder = new Folder();
  await openNotes(folder, 2000);
  const lost = folder.copy();
  lost.shorten(0);
  expect(await (await startOn(lost)).size("notes.sqlite")).toBe(0);
});

test("a part of a page that is as long as a head isn't taken for one", async () => {
  const db = await openOn(new Folder());
  const row = "SELECT 0 AS count, zeroblob(3000) AS rest";
  await db.execute({ sql: `CREATE TABLE guesses AS ${row} UNION ALL ${row}` });
  await db.execute({ sql: "PRAGMA wal_checkpoint(TRUNCATE)" });
  const guessOn = (pages: number) =>
    db.execute({ sql: "UPDATE guesses SET count = count + 1 WHERE rowid <= ?", params: [pages] });
  // Behind an odd number of pages, the 169th commit is flushed 24 bytes into its last one.
  await guessOn(2);
  for (let guesses = 0; guesses < 200; guesses++) await guessOn(1);
});
