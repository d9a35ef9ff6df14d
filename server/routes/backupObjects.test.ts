/*
 * Runs a real test server and checks what a phone's backup objects go through: storing, listing,
 * fetching, replacing, deleting, wiping and the closing of the account. Requests go over HTTP with
 * the session that generate/aws hands out, while states that no request could bring about are made
 * directly in the server's store or data folder. One server and its disk serve all tests, but each
 * signs up its own Ada. Several tests hold an upload half open, so that something else can happen
 * between its first bytes and the moment it would be stored.
 */
import { readdir, rm, writeFile } from "node:fs/promises";
import { request } from "node:http";
import { join } from "node:path";
import { takeFaults } from "@testing/faults";
import { startTestServer, type TestServer } from "@testing/network/server";
import { formWith, type RawPerson, signUpRaw } from "@testing/raw/rawApi";
import { afterAll, beforeAll, beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { z } from "zod";
import {
  BACKUP_DB_OBJECT,
  type ObjectCredentials,
  objectAddress,
  objectHeaders,
  objectListAddress,
} from "@/wire/objects";
import { HOUR } from "../time";

/**
 * Renames the two keys of the answer to what `ObjectCredentials` calls them. Fields not named
 * here, such as the region and the expiration, are dropped, and a missing one makes the parse
 * throw.
 */
const session = z.pipe(
  z.object({
    accessKeyId: z.string(),
    secretAccessKey: z.string(),
    sessionToken: z.string(),
    bucketName: z.string(),
    directoryName: z.string(),
  }),
  z.transform(({ accessKeyId: accessKey, secretAccessKey: secretKey, ...rest }) => ({
    ...rest,
    accessKey,
    secretKey,
  })),
);

/**
 * The folder on the disk outlives each test, so tests that look into it compare with what lay
 * there before instead of expecting it to be empty.
 */
let server: TestServer;
let ada: RawPerson;
beforeAll(async () => {
  server = await startTestServer({ limits: { backupBytes: 100_000 } });
});
beforeEach(async () => {
  ada = await signUpRaw(server, "Ada");
});
afterAll(() => server.stop());

/**
 * The password goes along because the route hands out a session only after its proof that the
 * owner is present.
 */
async function bucketOf(person: RawPerson) {
  const { data } = await person.ask("POST /api/generate/aws", { CurrentPassword: person.password });
  const { directoryName, ...credentials } = session.parse(data);
  return objectsAs(credentials, directoryName);
}

/**
 * Credentials and folder come separately, so that a test can point one person's session at
 * another's folder.
 */
function objectsAs(credentials: ObjectCredentials, folder: string) {
  const headers = objectHeaders(credentials);
  const addressOf = (name: string) =>
    objectAddress(server.url, credentials.bucketName, `${folder}/${name}`);
  const ask = (method: string, name: string, body?: string) =>
    fetch(addressOf(name), { method, headers, body });
  return {
    credentials,
    folder,
    headers,
    addressOf,
    put: async (name: string, body: string) => (await ask("PUT", name, body)).status,
    // Gives the text on 200 and otherwise the bare status, so a single comparison tells an object
    // from a refusal.
    get: async (name: string) => {
      const reply = await ask("GET", name);
      return reply.status === 200 ? reply.text() : reply.status;
    },
    remove: async (name: string) => (await ask("DELETE", name)).status,
    list: async () => {
      const url = objectListAddress(server.url, credentials.bucketName, `${folder}/`);
      const reply = await fetch(url, { headers });
      return reply.status === 200 ? reply.json() : reply.status;
    },
  };
}

/**
 * The phone names its own id, as the route gives the writer's id in full only to an asker that
 * names that same id.
 */
const settingsOf = (person: RawPerson) =>
  person.ask("POST /api/Backup/setting", { DeviceUdid: person.udid });

test("objects are replaced, listed, fetched and removed", async () => {
  const bucket = await bucketOf(ada);
  await bucket.put("media/Yarvo/ä b.ogg", "note");
  await bucket.put("a", "one");
  expect(await bucket.put("a", "other")).toBe(200);
  expect(await bucket.get("a")).toBe("other");
  expect(await bucket.list()).toEqual({
    keys: [
      { key: `${bucket.folder}/a`, size: 5 },
      { key: `${bucket.folder}/media/Yarvo/ä b.ogg`, size: 4 },
    ],
  });
  // The second removal finds nothing and still answers 200, so a phone may repeat a deletion whose
  // answer it missed.
  expect([await bucket.remove("a"), await bucket.remove("a"), await bucket.get("a")]).toEqual([
    200, 200, 404,
  ]);
});

test("a download that takes all day goes on with the session that it began with", async () => {
  const { addressOf, headers, put, get } = await bucketOf(ada);
  await put("a", "half more");
  // Only the date is faked. Real timers go on, which the network needs.
  vi.useFakeTimers({ toFake: ["Date"] });
  onTestFinished(() => void vi.useRealTimers());
  vi.setSystemTime(Date.now() + 23 * HOUR);
  // "half " takes bytes 0 to 4, so a download resumed at byte 5 gets "more".
  const rest = await fetch(addressOf("a"), { headers: { ...headers, Range: "bytes=5-" } });
  expect([rest.status, await rest.text()]).toEqual([206, "more"]);
  // The clock is already faked, so this adds up: 23 and 2 hours make 25 since the session began.
  vi.setSystemTime(Date.now() + 2 * HOUR);
  expect(await get("a")).toBe(401);
});

test("a list of thousands comes whole, and no other folder's with it", async () => {
  const { folder, list } = await bucketOf(ada);
  // With 100 keys a page, 2001 names take 20 full pages and one of a single key. The padding makes
  // the order of text that of the numbers; otherwise "10" would come before "2".
  const names = Array.from({ length: 2001 }, (_, at) => `${folder}/${String(at).padStart(4, "0")}`);
  server.store.transaction(() => {
    // Both extra keys begin with the folder's name but lack the slash after it, and sort right
    // behind its objects. A prefix compared without the slash, or a range that ends too late,
    // would let them in.
    for (const key of [...names, `${folder}0/a`, `${folder}\uffff`]) {
      server.store.db.put("backupObjects", { account: ada.number, key, id: key, size: 1 });
    }
  });
  expect(await list()).toEqual({ keys: names.map((key) => ({ key, size: 1 })) });
});

test("an account's folder is its own, and a replaced phone's no more", async () => {
  const bucket = await bucketOf(ada);
  await bucket.put("a", "mine");
  const eve = await bucketOf(await signUpRaw(server, "Eve"));
  // Eve's session is valid, so she gets as far as the check of the folder and its 403. The altered
  // credentials make no session at all and stop at 401 before it.
  const strangers = [
    [objectsAs(eve.credentials, bucket.folder), 403],
    [objectsAs({ ...bucket.credentials, secretKey: "guess" }, bucket.folder), 401],
    [objectsAs({ ...bucket.credentials, sessionToken: "" }, bucket.folder), 401],
  ] as const;
  for (const [stranger, refusal] of strangers) {
    const { put, get, remove, list } = stranger;
    const replies = [await put("a", "theirs"), await get("a"), await remove("a"), await list()];
    expect(replies).toEqual(replies.map(() => refusal));
  }
  expect(await bucket.get("a")).toBe("mine");

  server.store.devices.makePrimary({ account: ada.number, udid: "the next phone" });
  expect(await bucket.put("a", "stale")).toBe(401);
});

/** An upload of which four bytes have arrived, and eight are announced. */
async function halfAnUpload(bucket: Awaited<ReturnType<typeof bucketOf>>, name: string) {
  // A plain request, since its body can be left open after four of the eight announced bytes.
  const half = request(bucket.addressOf(name), {
    method: "PUT",
    headers: { ...bucket.headers, "Content-Length": 8 },
  });
  // A test may destroy the request, and an error event without a listener would end the whole run.
  half.on("error", () => {});
  const status = new Promise((resolve) => half.on("response", (r) => resolve(r.statusCode)));
  await new Promise<void>((resolve) => half.write("half", () => resolve()));
  // That the bytes were sent doesn't mean that the server has them. Its partial file does, and by
  // then the upload is also noted among the arrivals, where a deletion finds it.
  await expect
    .poll(() => readdir(join(server.dataFolder, "backups")))
    .toContainEqual(expect.stringMatching(/part$/));
  return { half, status };
}

test("what is still arriving isn't stored once it was deleted, or the account has moved", async () => {
  const bucket = await bucketOf(ada);
  const deleted = await halfAnUpload(bucket, "a");
  // Nothing is stored under the key yet, so the deletion can only mark the arrival. The upload
  // then comes in complete, but is refused at the moment of storing.
  await bucket.remove("a");
  deleted.half.end("half");
  expect([await deleted.status, await bucket.get("a")]).toEqual([400, 404]);

  await bucket.put("a", "good");
  const stale = await halfAnUpload(bucket, "a");
  server.store.devices.makePrimary({ account: ada.number, udid: "the next phone" });
  stale.half.end("half");
  expect(await stale.status).toBe(400);
  // Asked of the store, as Ada's session is no longer accepted. Size 4 is the old "good"; the
  // stale upload would have made it 8.
  expect(server.store.backupObjects.list(ada.number)).toMatchObject([{ size: 4 }]);
});

test("an upload that breaks off or doesn't fit leaves the last one whole", async () => {
  const bucket = await bucketOf(ada);
  await bucket.put("a", "x".repeat(60_000));
  const { half } = await halfAnUpload(bucket, "a");
  half.destroy();
  await expect
    .poll(() => readdir(join(server.dataFolder, "backups")))
    .not.toContainEqual(expect.stringMatching(/part$/));

  // 60,000 bytes are stored and 60,000 more would make 120,000, above the limit of 100,000.
  // Replacing "a" by 90,000 fits, because its old size doesn't count.
  expect(await bucket.put("b", "y".repeat(60_000))).toBe(507);
  expect(await bucket.get("a")).toHaveLength(60_000);
  // The object that an upload replaces makes space for it.
  expect(await bucket.put("a", "z".repeat(90_000))).toBe(200);
});

test("what a killed server has left on the disk goes, and nothing else", async () => {
  const bucket = await bucketOf(ada);
  await bucket.put("a", "mine");
  const folder = join(server.dataFolder, "backups");
  const known = await readdir(folder);
  await server.pause();
  for (const name of ["forgotten", "cut-short.part"]) await writeFile(join(folder, name), "?");
  await server.resume();
  await bucket.put("b", "new");
  const { half, status } = await halfAnUpload(bucket, "c");
  // The cleaning runs while "c" is half there, and must tell its partial file from the one that
  // was cut short.
  await server.store.backupObjects.removeForgotten();
  half.end("half");
  expect(await status).toBe(200);
  const left = await readdir(folder);
  // The two more are "b" and "c", so both planted files are gone.
  expect(left).toHaveLength(known.length + 2);
  expect(left).toEqual(expect.arrayContaining(known));
  const stored = ["a", "b", "c"].map((name) => bucket.get(name));
  expect(await Promise.all(stored)).toEqual(["mine", "new", "halfhalf"]);
});

test("a server killed in the middle of closing an account keeps no file of it", async () => {
  const kept = () =>
    Promise.all(["files", "backups"].map((it) => readdir(join(server.dataFolder, it))));
  const before = await kept();
  const bob = await signUpRaw(server, "Bob");
  await (await bucketOf(bob)).put("a", "his");
  await bob.read("POST aws/uploadprofile", formWith("GIF89a"));
  // Closes the account in the store alone and restarts at once, so that the files are left to the
  // cleaning that follows.
  server.store.closeAccount(bob.number);
  await server.restart();
  await server.store.files.removeForgotten();
  await server.store.backupObjects.removeForgotten();
  expect(await kept()).toEqual(before);
  expect(server.store.files.bytesOf(bob.number)).toBe(0);
  expect(server.store.backupObjects.bytesOf(bob.number)).toBe(0);
});

test("an object that a restored server lacks is missing, so that no phone tries for ever", async () => {
  const bucket = await bucketOf(ada);
  await bucket.put("a", "lost");
  const [object] = server.store.backupObjects.list(ada.number);
  // Takes the file but leaves its row in the database, so the server still lists an object that it
  // can't send.
  await rm(join(server.dataFolder, "backups", String(object?.id)));
  expect(await bucket.get("a")).toBe(404);
  expect(await bucket.put("a", "again")).toBe(200);
  expect(await bucket.get("a")).toBe("again");
});

test("a new phone hears of a snapshot as soon as it has arrived, and until it is gone", async () => {
  const bucket = await bucketOf(ada);
  await ada.read("POST users/updatedevice", { deviceUdid: ada.udid, deviceName: "Old phone" });
  await bucket.put("media/1", "picture");
  // Media alone make no backup to offer; only the snapshot's own key creates the record.
  expect((await settingsOf(ada)).data).toBe("");
  await bucket.put(BACKUP_DB_OBJECT, "rows");
  expect((await settingsOf(ada)).data).toMatchObject({
    lastCreated: expect.stringMatching(/^\d{4}-\d\d-\d\d \d\d:\d\d:\d\d\.\d{3}$/),
    deviceName: "Old phone",
    deviceUdid: ada.udid,
  });
  await bucket.remove(BACKUP_DB_OBJECT);
  expect((await settingsOf(ada)).data).toMatchObject({ lastCreated: "", deviceUdid: "" });
});

test("a backup that was wiped or deleted takes its files along, and none of the next one's", async () => {
  const { backupObjects, backups } = server.store;
  const bucket = await bucketOf(ada);
  const left = () => backupObjects.list(ada.number).map(({ key }) => key.split("/").at(-1));
  // Two ways for a snapshot to go: deleted by the phone, or wiped in the store. Neither names
  // "late", so that upload is refused only because the account's count of gone snapshots has risen
  // since it began.
  const goings = [
    () => bucket.remove(BACKUP_DB_OBJECT),
    () => backups.snapshotWiped(ada.number, Date.now() + 1),
  ];
  for (const go of goings) {
    for (const name of [BACKUP_DB_OBJECT, "old", "sent again"]) await bucket.put(name, "sealed");
    const late = await halfAnUpload(bucket, "late");
    await go();
    late.half.end("half");
    expect(await late.status).toBe(400);
    // An earlier release may send files ahead of their snapshot.
    for (const name of ["new", "sent again"]) await bucket.put(name, "sealed");
    await backupObjects.removeForgotten();
    // "old" went with its snapshot. "sent again" stays, as it was stored anew after the snapshot
    // had gone.
    expect(left()).toEqual(["new", "sent again"]);
  }
  // Storing a snapshot first removes what belongs to a gone one. Files sent ahead of it must
  // survive that.
  await bucket.put(BACKUP_DB_OBJECT, "rows");
  await backupObjects.removeForgotten();
  expect(left()).toEqual([BACKUP_DB_OBJECT, "new", "sent again"]);
});

test("the next backup doesn't count on files of one that is gone", async () => {
  const bucket = await bucketOf(ada);
  for (const name of [BACKUP_DB_OBJECT, "old"]) await bucket.put(name, "sealed");
  server.store.backups.snapshotWiped(ada.number, Date.now() + 1);
  await bucket.put(BACKUP_DB_OBJECT, "rows");
  // No cleaning ran in between: the upload of the snapshot itself has to drop "old" first. The 4
  // bytes are "rows", not the 6 of "sealed".
  expect(await bucket.list()).toMatchObject({ keys: [{ size: 4 }] });
});

test("a closed account leaves nothing", async () => {
  const bucket = await bucketOf(ada);
  await bucket.put("a", "mine");
  await ada.change("POST users/deactive");
  expect(await bucket.get("a")).toBe(401);
  // The files may still be going when the answer arrives, hence the poll.
  await expect.poll(() => server.store.backupObjects.list(ada.number)).toEqual([]);
});

test("others are served while a long backup is listed, or removed", async () => {
  const { folder, list } = await bucketOf(ada);
  const { backupObjects, db, transaction } = server.store;
  transaction(() => {
    for (let at = 0; at < 5000; at++) {
      const key = `${folder}/${at}`;
      db.put("backupObjects", { account: ada.number, key, id: key.replace("/", "-"), size: 1 });
    }
  });
  let isSameRound = false;
  const readPage = backupObjects.list;
  // Fails if two pages are read in one round of the event loop. The flag falls only in
  // `setImmediate`, which awaiting a settled promise doesn't reach, so the listing must really let
  // others run between pages.
  const pages = vi.spyOn(backupObjects, "list").mockImplementation((...page) => {
    expect(isSameRound).toBe(false);
    isSameRound = true;
    setImmediate(() => {
      isSameRound = false;
    });
    return readPage(...page);
  });
  expect((await list()).keys).toHaveLength(5000);
  pages.mockRestore();

  server.store.closeAccount(ada.number);
  const removed = backupObjects.removeAll(ada.number);
  // Read before anything is awaited: the call may have removed fewer than 1000 of the 5000 objects
  // in one go.
  expect(backupObjects.list(ada.number).length).toBeGreaterThan(4000);
  await removed;
  expect(backupObjects.list(ada.number)).toEqual([]);
});

test("an account is closed although its backup can't be removed just now", async () => {
  vi.spyOn(server.store.backupObjects, "removeAll").mockRejectedValueOnce(
    new Error("The disk fails"),
  );
  expect(await ada.ask("POST users/deactive", { CurrentPassword: ada.password })).toMatchObject({
    status: "ok",
  });
  // The failure doesn't reach the phone, but must still be reported, exactly once.
  await expect.poll(takeFaults).toHaveLength(1);
});
