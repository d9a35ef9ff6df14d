/*
 * Harms a running database and checks what is left: writes cut short, power cuts, a full disk,
 * shortened files. Rounds of 40 rows go into `notes`, one transaction each, while a hook or
 * `spaceLeft` on the `Folder` does the harm. Copies of the folder are then opened by a fresh
 * start, where `roundsIn` must find the rounds that were answered, and none in part.
 */
import { Folder, startOn } from "@testing/browserFolder";
import { expect, test } from "vitest";
import { SqlErrorCode } from "../../errors";
import type { DatabaseConnection, SqlStatement } from "../../types";

const KEY = "ab".repeat(32);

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
/**
 * 7 and 40 share no divisor, so the bodies begin with 0, 7, 14 up to 35, then 2, and so on through
 * all 40 numbers: none comes twice, and they land all over the index of UNIQUE.
 */
const write = (round: number): SqlStatement[] =>
  Array.from({ length: ROWS }, (_, row) => ({
    sql: "INSERT INTO notes VALUES (?, ?)",
    params: [round, `${(row * 7) % ROWS} ${round} ${"x".repeat(1500)}`],
  }));

async function roundsIn(db: DatabaseConnection): Promise<number[]> {
  const sql = "SELECT round, count(*) AS n FROM notes GROUP BY round";
  const { rows } = await db.execute<{ round: number; n: number }>({ sql });
  // A round with fewer than 40 rows would be half a commit.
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
      // A kill keeps 0 to 4 quarters of the write: the 19th stays whole (19 % 5 = 4), the 38th
      // keeps three quarters, the 95th nothing.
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
      // More may be there than were answered: a kill after the last byte of a commit leaves it
      // whole, though its answer never came.
      expect((await roundsIn(found)).length).toBeGreaterThanOrEqual(answered);
    }
  },
);

test.each(CACHES)(
  "a power cut leaves each answered commit, and a database that goes on growing (%i)",
  async (cache) => {
    let seed = cache;
    const draw = () => {
      // The same seed gives the same draws in each run. From 8 the first is 8 × 16,807 /
      // 2,147,483,647, about 0.00006, which is under 0.01, so the very first write already gets a
      // cut.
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
    // A round needs more than 40 × 1500 = 60,000 bytes for its bodies alone, so it fits in none of
    // these rooms.
    for (const [index, room] of [0, 10_000, 60_000].entries()) {
      const round = index + 1;
      folder.spaceLeft = room;
      // This transaction is undone before its first pages have met the full disk.
      const doomed = [...write(round).slice(0, 12), ...write(0)];
      // Round 0 is stored already, so UNIQUE refuses the 13th row.
      await expect(db.transaction(doomed)).rejects.toThrow();
      expect(await roundsIn(db)).toEqual(rounds);
      await expect(db.transaction(write(round))).rejects.toMatchObject({
        code: SqlErrorCode.quota,
      });
      expect(await roundsIn(db)).toEqual(rounds);
      folder.spaceLeft = Number.POSITIVE_INFINITY;
      // Succeeds only if the failed try left no row behind, for UNIQUE would refuse the same
      // bodies.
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
    // These commits change one row and add no page, so they must pass though not a byte is left.
    for (let guesses = 0; guesses < 500; guesses++) await restarted.transaction([guess]);
    await expect(restarted.transaction(write(++rounds))).rejects.toThrow();
    const erase = { sql: "DELETE FROM notes WHERE round = ?", params: [start] };
    await restarted.transaction([erase]);
    // `spaceLeft` is still 0, so this round has to live on the pages that the erased one gave
    // back.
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
  // No room can be made, but `#join` refuses a commit for that only if it leaves more pages than
  // the one before. This update leaves as many, round 2 would leave more, and erasing adds none.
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
  // Two rows of 3000 bytes don't fit one page, so `guessOn(1)` changes one of their pages and
  // `guessOn(2)` both.
  const row = "SELECT 0 AS count, zeroblob(3000) AS rest";
  await db.execute({ sql: `CREATE TABLE guesses AS ${row} UNION ALL ${row}` });
  await db.execute({ sql: "PRAGMA wal_checkpoint(TRUNCATE)" });
  const guessOn = (pages: number) =>
    db.execute({ sql: "UPDATE guesses SET count = count + 1 WHERE rowid <= ?", params: [pages] });
  // Behind an odd number of pages, the 169th commit is flushed 24 bytes into its last one.
  await guessOn(2);
  // Page 339 of the log starts at 338 × 4120 + 56 = 1,392,616, and a sector ends 24 bytes on, at
  // 340 × 4096. The part before that border has the length of a head but not its place, since
  // (1,392,616 − 32) % 4120 is 24 instead of 0, so `#join` makes no room by its bytes.
  for (let guesses = 0; guesses < 200; guesses++) await guessOn(1);
});
