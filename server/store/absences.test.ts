import { mkdtemp, rename, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import { HOUR, MINUTE, SECOND } from "../time";
import { DATABASE_FILE, openStore } from ".";

test("an absence begins with the last that the database knows of its server", async () => {
  const folder = await mkdtemp(join(tmpdir(), "yarvo-store-"));
  const [database, copy] = [join(folder, DATABASE_FILE), join(folder, "copy")];
  onTestFinished(() => rm(folder, { recursive: true }));
  vi.useFakeTimers({ toFake: ["Date"] });
  onTestFinished(() => void vi.useRealTimers());
  const start = Date.now();
  const at = (time: number) => vi.setSystemTime(start + time);
  function serve() {
    const store = openStore(folder);
    store.absences.arrive();
    return store;
  }

  const first = serve();
  at(HOUR);
  first.absences.stay();
  first.db.run("VACUUM INTO ?", copy);
  at(2 * HOUR);
  first.close();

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
  expect(lost?.since).toBeLessThan(start + HOUR);
  expect(lost?.since).toBeGreaterThan(start + HOUR - MINUTE);
  putBack.close();
});
