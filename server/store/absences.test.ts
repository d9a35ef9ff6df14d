/*
 * Runs the store against a real database file in a temporary folder while the tests move the clock
 * by hand. Each scene closes and reopens that folder at chosen times, then reads which absences
 * were recorded. The file carries the state from one opening to the next, so a store is closed
 * before the next one opens.
 */
import { mkdtemp, rename, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import { HOUR, MINUTE, SECOND } from "../time";
import { DATABASE_FILE, openStore } from ".";
import { openDatabase } from "./database";
import { MIGRATIONS } from "./migrations";

async function setScene() {
  const folder = await mkdtemp(join(tmpdir(), "yarvo-store-"));
  onTestFinished(() => rm(folder, { recursive: true }));
  // Only `Date` is faked, so timers and file operations still run in real time.
  vi.useFakeTimers({ toFake: ["Date"] });
  onTestFinished(() => void vi.useRealTimers());
  const start = Date.now();
  const at = (time: number) => vi.setSystemTime(start + time);
  function serve() {
    const store = openStore(folder);
    // Marks the store as serving. Without it, `stay` and `leave` write nothing.
    store.absences.arrive();
    return store;
  }
  return { folder, start, at, serve };
}

test("an absence begins with the last that the database knows of its server", async () => {
  const { folder, start, at, serve } = await setScene();
  const [database, copy] = [join(folder, DATABASE_FILE), join(folder, "copy")];
  const first = serve();
  at(HOUR);
  first.absences.stay();
  first.db.run("VACUUM INTO ?", copy);
  at(2 * HOUR);
  first.close();

  // Five seconds are under `SHORTEST`, so `arrive` deletes the open row instead of ending it.
  at(2 * HOUR + 5 * SECOND);
  const restarted = serve();
  expect(restarted.absences.all()).toEqual([]);
  restarted.close();
  at(3 * HOUR);
  const moved = serve();
  const stopped = { since: start + 2 * HOUR + 5 * SECOND, until: start + 3 * HOUR };
  expect(moved.absences.all()).toEqual([stopped]);
  moved.close();

  await rename(copy, database);
  // As a command does, which serves nobody.
  openStore(folder).close();
  const putBack = serve();
  const [lost] = putBack.absences.all();
  expect(lost?.until).toBe(start + 3 * HOUR);
  // `stay` noted the hour less `CLOCKS_DIFFER`, so the copy's open row begins ten seconds before
  // it.
  expect(lost?.since).toBeLessThan(start + HOUR);
  expect(lost?.since).toBeGreaterThan(start + HOUR - MINUTE);
  putBack.close();
});

test("a copy from before absences were noted says by its devices how old it is", async () => {
  const { folder, start, at, serve } = await setScene();
  // Stopping short of this migration leaves a database without the table, which `serve` then
  // brings up to date.
  const before = MIGRATIONS.findIndex((migration) => migration.includes("TABLE absences"));
  const old = openDatabase(join(folder, DATABASE_FILE), MIGRATIONS.slice(0, before));
  old.run(
    "INSERT INTO accounts (number, publicKey, keyChangedAt, profile) VALUES ('1', '', 0, '{}')",
  );
  old.run(
    "INSERT INTO devices (account, udid, role, lastSeen) VALUES ('1', 'a', 'primary', ?)",
    start,
  );
  old.close();
  at(HOUR);
  const putBack = serve();
  expect(putBack.absences.all()).toEqual([{ since: start, until: start + HOUR }]);
  putBack.close();
});

test.each(["as it serves", "while it is off"])(
  "no absence ends in the future once a clock that was ahead is right again: %s",
  async (when) => {
    const { start, at, serve } = await setScene();
    serve().close();
    at(24 * HOUR);
    let store = serve();
    if (when === "while it is off") store.close();
    at(HOUR);
    if (when === "while it is off") store = serve();
    else store.absences.stay();
    // Arriving cuts the end from 24 hours to exactly one; `stay` cuts it ten seconds lower.
    expect(store.absences.all()[0]?.until).toBeLessThanOrEqual(start + HOUR);
    store.close();
  },
);
