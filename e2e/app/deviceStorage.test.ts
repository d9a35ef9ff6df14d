/*
 * Tests what the app keeps on the phone, which is an encrypted database, settings, credentials and
 * files, against killed browsers, full disks, second tabs and people who read the disk. A test
 * usually starts a phone, writes through the probe module in the page, then kills the browser or
 * limits its storage, and looks at what a new start finds. The probe lives in the page, so after
 * each kill the phone must be started and then the device, before anything else is called. Some
 * checks bypass the app and search the browser's profile folder directly.
 */
import { open, readdir, readFile } from "node:fs/promises";
import { join } from "node:path";
import { setTimeout } from "node:timers/promises";
import { expect, test } from "vitest";
import { openWorld, type Phone } from "../harness";
import { PROBE_PATH } from "../harness/site";
import type * as DeviceProbe from "../probes/device.probe";
import { leaveRoom, limitStorage, usedBytes } from "../steps/storage";

/**
 * 64 hexadecimal digits, that is 32 bytes, the form that open accepts.
 */
const KEY = "5a".repeat(32);
const SECRET = "meet-me-at-the-old-mill";
const KILLS = 12;

async function startPhone() {
  const world = await openWorld({
    app: false,
    probe: new URL("../probes/device.probe.ts", import.meta.url),
  });
  const phone = await world.phone("phone-a");
  const device = phone.probe<typeof DeviceProbe>();
  expect(await device.start()).toBe("ok");
  return { phone, device };
}

/** Searches the files that the browser keeps for the app, as somebody who took the phone would. */
async function filesHolding(phone: Phone, text: string): Promise<string[]> {
  const paths = await readdir(phone.profile, { recursive: true });
  const holding: string[] = [];
  // Narrows the search to the browser's stores for sites, since the profile also holds much that
  // the app has no hand in.
  for (const path of paths.filter((path) => /File System|IndexedDB|WebStorage/.test(path))) {
    // Folders, and files that have gone meanwhile, hold nothing.
    const bytes = await readFile(join(phone.profile, path)).catch(() => undefined);
    if (bytes?.includes(text)) holding.push(path);
  }
  return holding;
}

test("a browser killed in the middle of writes loses no commit and keeps a whole copy", async () => {
  const { phone, device } = await startPhone();
  await device.open(KEY);
  await device.query("CREATE TABLE notes (round INTEGER, body TEXT UNIQUE)");
  await device.query("CREATE TABLE progress AS SELECT 0 AS round");
  // The copy has to exist before the first kill, because each round opens it, even if the kill
  // came before a new one was finished.
  await device.copyTo("copy.sqlite");

  // Each round of writing commits 20 rows together with its number, and the table stops growing at
  // ten rounds. Round 3 must therefore show 60 rows and round 14 must show 200; any other count
  // means that part of a commit was kept or lost.
  async function openWhole(name: string): Promise<number> {
    expect(await device.open(KEY, name)).toBe("ok");
    expect(await device.query("PRAGMA integrity_check")).toEqual([{ integrity_check: "ok" }]);
    const [found] = await device.query(
      "SELECT round, (SELECT count(*) FROM notes) n FROM progress",
    );
    const round = Number(found?.round);
    expect(found?.n, "rows of whole commits only").toBe(20 * Math.min(round, 10));
    return round;
  }

  let round = 0;
  for (let kill = 0; kill < KILLS; kill++) {
    // A different moment each time: in a commit, a checkpoint or a copy.
    const lastBeforeKill = round + 1 + ((kill * 7) % 23);
    let reported = 0;
    let reportLast = () => {};
    // The promise runs its function at once, so reportLast is the real one before the page can
    // report anything.
    const lastReported = new Promise<void>((resolve) => {
      reportLast = resolve;
    });
    // An exposed function goes down with the browser, so each round needs its own.
    await phone.page.exposeFunction("reportCommit", (done: number) => {
      reported = done;
      if (done === lastBeforeKill) reportLast();
    });
    await device.keepWriting(round + 1);
    await lastReported;
    await phone.kill();

    await phone.start();
    expect(await device.start()).toBe("ok");
    // The copy may be older than the last commit, so it has to be whole, but its round isn't
    // compared.
    await openWhole("copy.sqlite");
    await device.close();
    round = await openWhole("notes.sqlite");
    // More than was reported is fine: a commit can be finished just before the kill while its
    // report is still on the way. Less would be a lost commit.
    expect(round).toBeGreaterThanOrEqual(reported);
  }
});

test("the database's files hold no readable text and open with their own key alone", async () => {
  const { phone, device } = await startPhone();
  await device.open(KEY);
  await device.query("CREATE TABLE notes (body TEXT)");
  // More than the engine's cache holds, or no sort would want a temporary file.
  await device.query(`WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < 60000)
    INSERT INTO notes SELECT hex(randomblob(200)) || '${SECRET}' FROM n`);

  // Temporary files are emptied when their statement ends, so the search runs all the while.
  let isWorking = true;
  // Deliberately not awaited here, so that the search below runs beside it. Each of the 60000 rows
  // has 423 characters, about 25 MB in all, which keeps the sorting, indexing and copying busy for
  // a while.
  const work = (async () => {
    await device.query("SELECT count(*) FROM (SELECT DISTINCT body FROM notes ORDER BY body DESC)");
    await device.query("CREATE INDEX byBody ON notes (body)");
    await device.query("VACUUM");
    await device.copyTo("copy.sqlite");
  })().finally(() => {
    // Also reached when a statement fails. Otherwise the loop would never end, and the error would
    // not come out at the await after it.
    isWorking = false;
  });
  while (isWorking) expect(await filesHolding(phone, SECRET)).toEqual([]);
  await work;

  await phone.kill();
  expect(await filesHolding(phone, SECRET)).toEqual([]);
  // The pool labels its files in plain text, which shows that the search looks in the right place.
  expect(await filesHolding(phone, "/notes.sqlite")).not.toEqual([]);

  await phone.start();
  await device.start();
  for (const name of ["notes.sqlite", "copy.sqlite"]) {
    // A key of the right form that isn't the file's own. The answer differs from that for a key of
    // the wrong form, which is refused as such.
    expect(await device.open("6b".repeat(32), name)).toBe("unreadable");
    // The last one has 64 characters again, but one of them is a quote, so counting the length
    // isn't enough to refuse it.
    for (const key of ["", "undefined", KEY.slice(1), `${KEY.slice(1)}'`]) {
      expect(await device.open(key, name)).toBe("malformed-key");
    }
    // Shows as well that the refused attempts have done the file no harm.
    expect(await device.open(KEY, name)).toBe("ok");
    expect(await device.query("SELECT count(*) n FROM notes")).toEqual([{ n: 60000 }]);
  }
});

test("settings and credentials outlive a kill and can't be read where they lie", async () => {
  const { phone, device } = await startPhone();
  await device.store("draft_123456789", SECRET);
  const many = await device.storeMany(250);
  // Read before the kill, as the unique id can't be known in advance and must stay the same.
  const before = await device.stored();
  await phone.kill();
  await phone.start();
  await device.start();
  expect(await device.stored()).toEqual({
    settings: { ...many, draft_123456789: SECRET },
    credentials: { draft_123456789: SECRET },
    uniqueId: before.uniqueId,
  });

  const dump = await device.dumpIndexedDb();
  expect(dump).toContain("key, extractable: false");
  // The names of the settings are searched for too, since a name such as draft_123456789 already
  // tells whom somebody writes to.
  expect(dump).not.toMatch(new RegExp(`${SECRET}|draft_`));
  expect(await filesHolding(phone, SECRET)).toEqual([]);
});

test("a full disk lets go of a draft that was erased, and keeps the rest", async () => {
  const { phone, device } = await startPhone();
  const [erased, kept] = ["draft_chat_123456789", "draft_chat_987654321"];
  await device.store(erased, SECRET);
  await device.store(kept, SECRET);
  // So many share their records.
  const others = await device.storeMany(250);
  await phone.kill();
  await phone.start();
  // A page that has stored something may store a little more.
  await limitStorage(phone, 1);
  await device.start();
  // The erasure reports that the disk is full, and yet the draft must be gone after the next
  // start, while its neighbours in the same records remain.
  expect(await device.erase(erased)).toBe("QuotaExceededError");
  await phone.kill();
  await phone.start();
  await device.start();
  expect((await device.stored()).settings).toEqual({ ...others, [kept]: SECRET });
});

test("a full disk stores what an erasure notes and takes, in the room that was kept for it", async () => {
  // Takes many_7 out of what is expected at the end, because it is erased below.
  const { phone, device } = await startPhone();
  // So many share their records.
  const { many_7: _, ...others } = await device.storeMany(250);
  await device.assure("done", "yes");
  // Has to come before the disk fills up, as the room can't be set aside afterwards.
  await device.keepReserve();
  await phone.kill();
  await phone.start();
  await leaveRoom(phone, 0);
  await device.start();
  // Proves that the disk is really full for ordinary writes, so that the successes below must come
  // from the reserve.
  expect(await device.store("draft", SECRET).catch(String)).toMatch("QuotaExceededError");
  expect(await device.assure("owed", "yes")).toBe("ok");
  // Without a value, the entry is removed.
  expect(await device.assure("done")).toBe("ok");
  expect(await device.erase("many_7")).toBe("ok");
  await phone.kill();
  await phone.start();
  await device.start();
  // Read after another kill, so it shows what reached the disk: owed is there, done and many_7 are
  // not.
  const { settings } = await device.stored();
  expect(settings).toEqual({
    ...others,
    owed: "yes",
    latest: "news",
    draft: SECRET,
    removed: SECRET,
  });
});

test("a full disk and a dead engine are reported, and writing goes on afterwards", async () => {
  const { phone, device } = await startPhone();
  // The line fails as the engine is fetched. Who tries again at once gets a new one.
  phone.expectNetworkErrors();
  await phone.page.route("**/databaseEngine-*.js", (route) => route.abort(), { times: 1 });
  expect(await device.open(KEY)).toBe("not-fetched");
  await phone.page.route("**/*.wasm", (route) => route.abort(), { times: 1 });
  // Both calls go into one script, so the second follows the first without a way back to the test
  // in between.
  const openTwice = `[await m.open("${KEY}"), await m.open("${KEY}")]`;
  const opened = await phone.page.evaluate(
    `import("${PROBE_PATH}").then(async (m) => ${openTwice})`,
  );
  expect(opened).toEqual(["not-fetched", "ok"]);
  await device.query("CREATE TABLE notes AS SELECT 'before' AS body");
  await limitStorage(phone, 1);
  // 30 MB can't fit. The rows read below show that the failed insert left nothing behind and
  // didn't block the next one.
  expect(await device.attempt("INSERT INTO notes VALUES (randomblob(30000000))")).toBe("code 4");
  await limitStorage(phone);
  await device.query("INSERT INTO notes VALUES ('after')");
  expect(await device.query("SELECT body FROM notes")).toEqual([
    { body: "before" },
    { body: "after" },
  ]);

  // Random bytes can't be compressed, so the copy must take up about 8 MB. The bounds leave some
  // slack for what the browser adds by itself.
  await device.query("CREATE TABLE large AS SELECT randomblob(8000000) AS body");
  const used = await usedBytes(phone);
  await device.copyTo("copy.sqlite");
  expect(await usedBytes(phone)).toBeGreaterThan(used + 5_000_000);
  await device.removeCopy("copy.sqlite");
  expect(await usedBytes(phone)).toBeLessThan(used + 1_000_000);

  // Leaves enough room to make a file, and too little to write into it.
  await leaveRoom(phone, 300_000);
  for (const name of ["second.sqlite", "third.sqlite"]) {
    await expect(device.copyTo(name)).rejects.toThrow("No space");
  }
  await phone.kill();
  await phone.start();
  // An app that needed room merely to start could never be opened again to free some.
  await limitStorage(phone, 1);
  expect([await device.start(), await device.open(KEY)]).toEqual(["ok", "ok"]);
  expect(await device.query("SELECT count(*) n FROM notes")).toEqual([{ n: 2 }]);
  await limitStorage(phone);

  phone.expectErrors(/out of order/);
  const engine = phone.page.workers().find((worker) => worker.url().includes("database"));
  // The void keeps the rejected promise from being handed back to the test, so it stays unhandled
  // inside the worker and strikes the engine there.
  await engine?.evaluate(() => void Promise.reject(new Error("out of order")));
  // The failure reaches the page a little later, hence the polling. After that the database counts
  // as closed and can be opened anew.
  await expect.poll(() => device.attempt("SELECT 1")).toBe("closed");
  expect(await device.open(KEY)).toBe("ok");
  expect(await device.query("SELECT count(*) n FROM notes")).toEqual([{ n: 2 }]);
});

test("a second tab is turned away until the first is gone; a reload during writes is not", async () => {
  const { phone, device } = await startPhone();
  await device.open(KEY);
  await device.query("CREATE TABLE notes (round INTEGER, body TEXT)");
  await device.query("CREATE TABLE progress AS SELECT 0 AS round");
  await phone.page.exposeFunction("reportCommit", () => {});
  await device.keepWriting(1);

  const tab = await phone.openSecondTab();
  // The device object speaks to the first page only, so the second tab loads the probe module by
  // itself.
  const inTab = (call: string) => tab.evaluate(`import("${PROBE_PATH}").then((m) => m.${call})`);
  expect(await inTab("start()")).toBe("another-tab");

  // Writing is still going on here. What the old page held must be released in time for the new
  // one, which may not take its predecessor for another tab.
  await phone.page.reload();
  expect([await device.start(), await device.open(KEY)]).toEqual(["ok", "ok"]);

  await phone.page.close();
  expect([await inTab("start()"), await inTab(`open("${KEY}")`)]).toEqual(["ok", "ok"]);
});

test("files can be kept again after the site's data was cleared under the open app", async () => {
  const { phone, device } = await startPhone();
  await device.writeLarge(1, 1000);
  const session = await phone.page.context().newCDPSession(phone.page);
  const cleared = { origin: phone.origin, storageTypes: "all" };
  await session.send("Storage.clearDataForOrigin", cleared);
  expect(await device.filesOnDisk()).toEqual([]);
  // No reload comes in between: the page must make its folders again by itself.
  expect(await device.writeLarge(2, 1000)).toBe("ok");
  expect(await device.readLarge()).toMatchObject({ round: 2, isOfOneWrite: true });
});

test("a file is written whole or not at all, through a full disk and through kills", async () => {
  const { phone, device } = await startPhone();
  // Several pieces, and a last one that isn't full.
  const size = 12_345_678;
  expect(await device.writeLarge(7, size)).toBe("ok");
  // Room for one and a half files, while the next write wants three. It has to break off midway,
  // and the old file must survive it.
  await limitStorage(phone, size * 1.5);
  expect(await device.writeLarge(8, size * 3)).toMatch(/^QuotaExceededError/);
  expect(await device.readLarge()).toEqual({ round: 7, size, isOfOneWrite: true });
  // The unfinished attempt must not stay behind under another name and use up room.
  expect(await device.filesOnDisk()).toEqual(["large.bin"]);
  await limitStorage(phone);

  // The pauses shift the kill to different points of a write.
  for (const delay of [0, 15, 30, 60]) {
    let reported = 0;
    await phone.page.exposeFunction("reportCommit", (round: number) => {
      reported = round;
    });
    await device.keepWritingLarge(size);
    // Waits until a file has been replaced at least once, so the kill hits a write that has an
    // older version to lose.
    await expect.poll(() => reported, { interval: 5 }).toBeGreaterThan(1);
    await setTimeout(delay);
    await phone.kill();

    await phone.start();
    expect(await device.start()).toBe("ok");
    const found = await device.readLarge();
    // One size and one write throughout: a mixture of two rounds would have the right length and
    // still be broken.
    expect(found).toMatchObject({ size, isOfOneWrite: true });
    expect(found.round).toBeGreaterThanOrEqual(reported);
    expect(await device.filesOnDisk()).toEqual(["large.bin"]);
  }
});

test("an overwritten file keeps none of its bytes on the disk, and takes no more room", async () => {
  const { phone, device } = await startPhone();
  // More than is overwritten in one go, which ends with a part of a block.
  const size = 9_000_001;
  await device.writeLarge(7, size);
  // Round 7 fills the file with bytes of the value 7. A run of 64 of them is long enough not to
  // turn up by chance in the browser's other files.
  const content = "\x07".repeat(64);
  const [path = ""] = await filesHolding(phone, content);
  // Whoever holds a file open reads its bytes even after another one has taken its name.
  await using held = await open(join(phone.profile, path));
  // With no room left, the overwriting has to happen in place and can't go by way of a second
  // file.
  await limitStorage(phone, 1);
  expect(await device.overwriteLarge()).toBe("ok");
  expect(await device.readLarge()).toMatchObject({ size });
  // Read through the handle opened earlier, so replacing the file by a new one of the same name
  // would not pass.
  expect((await held.readFile()).includes(content)).toBe(false);
});

test("files are kept in the app's folders, and no path leads to the database", async () => {
  const { device } = await startPhone();
  await device.open(KEY);
  const refusal = expect.stringContaining("outside the app's folders");
  expect(await device.handleFiles()).toEqual({
    deletion: refusal,
    size: 6,
    text: "abc",
    left: [["/documents/kept/deep", true]],
    cache: [],
  });
  for (const path of ["/databases", "/documents/../../databases", "../databases", "/"]) {
    // Six attempts per path, and each must be refused. Paths that climb out through ".." count as
    // outside, even if they begin in a permitted folder.
    expect(await device.reach(path)).toEqual(Array(6).fill(refusal));
  }
});
