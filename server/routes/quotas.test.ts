/*
 * Drives the server over its limits and checks who is refused and who isn't: for stored files and
 * backups, uploads, mails, guesses, sessions and connections. Most tests start a server of their
 * own with tiny limits, sign people up through the raw API, and let one of them go too far while a
 * neighbour or a stranger still has to be served. Where sizes or numbers are too large for real
 * uploads, createSpace is called directly with a limiter and figures of the test's own. Files grow
 * old by moving createdAt back in the database, not by waiting.
 */
import { once } from "node:events";
import { readdir } from "node:fs/promises";
import { request } from "node:http";
import { createConnection } from "node:net";
import { join } from "node:path";
import { json } from "node:stream/consumers";
import { setImmediate as nextRound } from "node:timers/promises";
import { createSpace } from "@server/http/space";
import { createLimiter } from "@server/security/limiter";
import type { Settings } from "@server/settings";
import type { Store } from "@server/store";
import { LEAST_SIZE } from "@server/store/storageUse";
import { createTally } from "@server/tally";
import { DAY, HOUR } from "@server/time";
import { startTestServer } from "@testing/network/server";
import { eventually } from "@testing/raw/adaAndBob";
import {
  formWith,
  openRawDevice,
  pinPair,
  type RawPerson,
  refused,
  signUpRaw,
} from "@testing/raw/rawApi";
import { expect, onTestFinished, test, vi } from "vitest";
import { z } from "zod";
import { SOCKET_PATH } from "@/wire/socket/auth";

/**
 * Decimal: 250 * KB is 250,000 bytes.
 */
const KB = 1000;

/**
 * The stop is registered right after the start, so a failing expectation ends the server too.
 */
async function serverWith(settings: Partial<Settings>) {
  const server = await startTestServer(settings);
  onTestFinished(server.stop);
  return server;
}

/**
 * Sends a file of zeros. The form around it makes the request somewhat longer than the given
 * bytes.
 */
const upload = (person: RawPerson, bytes: number) =>
  person.ask("POST aws/uploadfilesv2", formWith(new Uint8Array(bytes)));

test("an account's files fill its share, also when sent together, and deleting makes space", async () => {
  const server = await serverWith({ limits: { fileBytes: 250 * KB } });
  const [ada, bob] = [await signUpRaw(server), await signUpRaw(server)];
  // Sent at once, so that counting finished files alone would let all five in. Two make 200 KB of
  // the 250 KB; a third would make 300 KB.
  const replies = await Promise.all([1, 2, 3, 4, 5].map(() => upload(ada, 100 * KB)));
  const kept = replies.filter(({ status }) => status === "ok").map(({ data }) => data);
  expect(kept).toHaveLength(2);

  // As the release before the quota left them.
  server.store.db.run("UPDATE files SET size = NULL");
  // The sizes are gone from the database, so they must be found again: if NULL counted as nothing,
  // Ada's next 100 KB would fit.
  await server.restart();
  expect(await upload(ada, 100 * KB)).toMatchObject(refused("storage_full"));
  expect((await upload(bob, 100 * KB)).status).toBe("ok");
  // Both files have to be given back for the next step: with one of them still counted, 200 KB
  // more would make 300 KB.
  await ada.read("POST aws/delete", { files: kept });
  expect((await upload(ada, 200 * KB)).status).toBe("ok");
});

test("of a file that its phone has sent twice, only the first copy goes within hours", async () => {
  const server = await serverWith({});
  const ada = await signUpRaw(server);
  // The message's id is one letter repeated 64 times; the attempt tells the copies of one message
  // apart.
  const send = (message: string, attempt: number) =>
    ada.read(
      `POST /api/aws/uploadfile?message=${message.repeat(64)}&attempt=${attempt}`,
      formWith(message),
    );
  const addresses = [await send("a", 1), await send("b", 1), await send("a", 2)];
  // Two hours are far from the 30 days passed below, so age alone removes nothing here.
  server.store.db.run("UPDATE files SET createdAt = createdAt - ?", 2 * HOUR);
  await server.store.files.removeExpired(30 * DAY);
  const kept = await readdir(join(server.dataFolder, "files"));
  // In the order of sending: the first copy of "a" is gone, while "b", sent once, and the second
  // copy of "a" are still there.
  expect(addresses.map((address) => kept.some((id) => address.endsWith(id)))).toEqual([
    false,
    true,
    true,
  ]);
});

test("a debug log says with whom its sender writes, and goes after a month", async () => {
  const server = await serverWith({});
  const { db, files } = server.store;
  const ada = await signUpRaw(server);
  const sendLog = () => ada.read("POST /api/aws/errorfiles", formWith("Told 200000002"));
  await sendLog();
  // 31 days are more than a log's month but less than the 90 days passed below, so logs need a
  // term of their own. The second log is sent after this line and keeps today's date.
  db.run("UPDATE files SET createdAt = createdAt - ?", 31 * DAY);
  const latest = await sendLog();
  await files.removeExpired(90 * DAY);
  expect(await readdir(join(server.dataFolder, "files"))).toEqual([latest.split("/").at(-1)]);
});

test("files that have run out make space on a disk so full that nothing can be written down", async () => {
  const server = await serverWith({});
  const { store, dataFolder } = server;
  const ada = await signUpRaw(server);
  await upload(ada, 100 * KB);
  store.db.run("UPDATE files SET createdAt = 0");
  // SQLite now refuses to write but still reads, much as on a full disk. The pass below must
  // therefore delete the files before it fails at their rows.
  store.db.run("PRAGMA query_only = ON");
  await expect(store.files.removeExpired(30 * DAY)).rejects.toThrow();
  expect(await readdir(join(dataFolder, "files"))).toEqual([]);
  store.db.run("PRAGMA query_only = OFF");
  // The rows have outlived the failed pass. This one must cope with files that are already
  // missing, and bring the count down to nothing.
  await store.files.removeExpired(30 * DAY);
  expect(store.files.bytesInAll()).toBe(0);
});

test("thousands of uploads that hardly move cost the others nothing", async () => {
  const { store } = await serverWith({});
  store.accounts.create("300000001", "key", { userName: "Ada" });
  const limiter = createLimiter({ limits: {}, limitsOff: "all" });
  // createSpace takes the names of two limits together with the functions that count what is
  // stored; here the store's own.
  const shelf = { ofAccount: "fileBytes", inAll: "fileBytesInAll", ...store.files } as const;
  const withSpace = createSpace({ limiter, store }, shelf);
  const owner = { account: "300000001", address: "192.0.2.1", size: 1 };
  let end = () => {};
  // Keeps the slow uploads open until end is called. A promise runs its executor at once, so end
  // is already the real one on the next line.
  const isOver = new Promise<void>((resolve) => {
    end = resolve;
  });
  const slow = Array.from({ length: 4000 }, () =>
    withSpace(owner, () => isOver.then(() => ({ size: 1 }))),
  );
  // 20,000 pieces of one byte. If each led to a pass over the 4000 open uploads, that would make
  // 80 million steps.
  async function* pieces() {
    for (let size = 0; size < 20_000; size++) yield new Uint8Array(1);
  }
  const before = process.cpuUsage();
  // Announced is one byte, but 20,000 come through fitting, so the announcement can't settle the
  // matter.
  await withSpace(owner, async (fitting) => {
    let size = 0;
    for await (const piece of fitting(pieces())) size += piece.length;
    return { size };
  });
  // cpuUsage counts microseconds, so the bound is one second of the process's own computing,
  // however busy the machine is otherwise.
  expect(process.cpuUsage(before).user / 1000).toBeLessThan(1000);
  // Must come before the wait: until then none of the slow uploads can finish.
  end();
  await Promise.all(slow);
});

/** Gives how many files there are. */
function addFiles({ db, files }: Store, many: number, days: number): () => number {
  // Adds rows without files on the disk. The recursive query counts from 1 to many and gives a row
  // for each number. The owner is whichever account the subquery finds first, or NULL if there is
  // none.
  db.run(
    `WITH RECURSIVE numbers AS (SELECT 1 AS n UNION ALL SELECT n + 1 FROM numbers WHERE n < ?)
     INSERT INTO files (id, owner, kind, contentType, createdAt, size)
     SELECT hex(randomblob(24)), (SELECT number FROM accounts), 'media', '', ?, 1 FROM numbers`,
    ...[many, Date.now() - days * DAY],
  );
  // A row says one byte but is counted as LEAST_SIZE, so the quotient is the number of files.
  return () => files.bytesInAll() / LEAST_SIZE;
}

test("the files that nobody fetches go some thousands at a time, round after round", async () => {
  const { store } = await serverWith({});
  // Four days are well within the 30 passed below, so these files go because nobody has fetched
  // them.
  const left = addFiles(store, 6000, 4);
  await store.files.removeExpired(30 * DAY);
  // One pass takes 5000 of the 6000.
  expect(left()).toBe(1000);
  // Files that arrive between the passes neither hold up the remaining 1000 nor stay behind
  // themselves.
  addFiles(store, 1, 4);
  await store.files.removeExpired(30 * DAY);
  addFiles(store, 1, 4);
  await store.files.removeExpired(30 * DAY);
  expect(left()).toBe(0);
});

test("while thousands of files have run out together, others are served", async () => {
  const { store } = await serverWith({});
  const left = addFiles(store, 2000, 31);
  // Not awaited, so that the test can look in while the removal is under way.
  const removed = store.files.removeExpired(30 * DAY);
  // Lets the event loop go round once, as a waiting request would. More than half of the files
  // must still be there, or the first stretch was too long.
  await nextRound();
  expect(left()).toBeGreaterThan(1000);
  await removed;
  expect(left()).toBe(0);
});

test("one network fills its share of the space alone, wherever its accounts have been before", async () => {
  // A quarter of 1000 KB gives a network 250 KB. The 10,000 KB of an account are out of reach, so
  // they can't be what refuses.
  const limits = { fileBytesInAll: 1000 * KB, storedPercentByAddress: 25, fileBytes: 10_000 * KB };
  const server = await serverWith({ limits });
  const from = (address: string) => signUpRaw({ url: server.url, address });
  // These differ in the fourth group, so they share their first 48 bits; the stranger differs in
  // the third group and counts as another network.
  const homes = ["2001:db8:1:100::1", "2001:db8:1:200::1", "2001:db8:1:300::1"];
  const [first, second, third] = await Promise.all(homes.map(from));
  const stranger = await from("2001:db8:2::1");
  // Sent together from three places: 200 KB fit into the common 250 KB, 300 KB don't.
  const sent = await Promise.all([first, second, third].map((it) => it && upload(it, 100 * KB)));
  expect(sent.filter((reply) => reply?.status === "ok")).toHaveLength(2);
  // Taking the lines out with splice also empties the log. The refusal must have left one line,
  // which names the setting to change.
  expect(server.logged.splice(0)).toEqual([expect.stringContaining("STORED_PERCENT_BY_ADDRESS")]);
  expect((await upload(stranger, 100 * KB)).status).toBe("ok");
});

test("however much a few have stored, their neighbours and all others still send a picture", async () => {
  // An address may hold half of 10,000 KB, an account 6400 KB. So one account could use up the
  // 5000 KB of its address if nothing were kept back for neighbours.
  const limits = { fileBytesInAll: 10_000 * KB, storedPercentByAddress: 50, fileBytes: 6400 * KB };
  const server = await serverWith({ limits });
  const from = (address: string) => signUpRaw({ url: server.url, address });
  async function fill(person: RawPerson): Promise<void> {
    // The condition does the uploading, and the first refusal ends the loop.
    while ((await upload(person, 110 * KB)).status === "ok");
  }
  // Two addresses are filled in turn, and at each a newcomer must still get his 20 KB in.
  // Afterwards a third address must find room too.
  for (const address of ["192.0.2.1", "192.0.2.2"]) {
    await fill(await from(address));
    expect((await upload(await from(address), 20 * KB)).status).toBe("ok");
  }
  expect((await upload(await from("192.0.2.3"), 50 * KB)).status).toBe("ok");
  server.logged.splice(0);
});

test.each(["file", "backup"] as const)(
  "hundreds of accounts at each of three addresses can't fill the space of every %s",
  async (kind) => {
    // Without a bound on the day's uploads, the limits on storage alone decide.
    const limits = { uploadedBytesByAddress: Number.POSITIVE_INFINITY };
    const limiter = createLimiter({ limits, limitsOff: null });
    const { store } = await serverWith({});
    // Sums stand in for stored files, so the space of a whole server can be filled without writing
    // any. One tally holds the sums of accounts, of addresses and, under "all", of everything.
    const stored = createTally();
    const withSpace = createSpace(
      { limiter, store },
      {
        ...({ ofAccount: `${kind}Bytes`, inAll: `${kind}BytesInAll` } as const),
        ...{ bytesOf: stored.of, bytesFrom: stored.of, bytesInAll: () => stored.of("all") },
      },
    );
    // Turns a refusal into false. The size is added inside the callback, that is, while its space
    // is still held, so there is no moment at which it goes uncounted.
    const mayAdd = (account: string, address: string, size: number) =>
      withSpace({ account, address, size }, async () => {
        for (const name of [account, address, "all"]) stored.add(name, size);
        return { size };
      }).then(
        () => true,
        () => false,
      );
    // 1500 accounts at three addresses are 500 at each.
    for (let eve = 0; eve < 1500; eve++) {
      const address = `192.0.2.${eve % 3}`;
      // Begins with the most that an account may have and halves the size once it is refused, so
      // that smaller gaps are filled as well, down to about 100 KB.
      for (let size = limiter.most(`${kind}Bytes`); size > 100 * KB; size /= 2) {
        while (await mayAdd(`eve ${eve}`, address, size));
      }
    }
    // Comes from one of the three filled addresses; the next one, with 50 MB, from a fourth that
    // has stored nothing.
    expect(await mayAdd("a neighbour", "192.0.2.1", 500 * KB)).toBe(true);
    expect(await mayAdd("somebody elsewhere", "192.0.2.4", 50 * KB * KB)).toBe(true);
  },
);

test("where a few have left no space to those who have much, these still replace their snapshot", async () => {
  const { store } = await serverWith({});
  // Together with the fixed figures below: the account has 1000 KB of its 6400, and 9500 of the
  // 10,000 KB in all are taken, which leaves 500 KB.
  const limits = { backupBytes: 6400 * KB, backupBytesInAll: 10_000 * KB };
  const withSpace = createSpace(
    { limiter: createLimiter({ limits, limitsOff: "address" }), store },
    {
      ...({ ofAccount: "backupBytes", inAll: "backupBytesInAll" } as const),
      ...{ bytesOf: () => 1000 * KB, bytesFrom: () => 0, bytesInAll: () => 9500 * KB },
    },
  );
  // The replaced bytes are those of the older snapshot, so what counts is by how much the new one
  // is larger.
  const put = (size: number, replaced: number) =>
    withSpace({ account: "1", address: "192.0.2.1", size, replaced }, async () => ({ size }));
  // Larger by 5 KB than what it replaces.
  expect(await put(1005 * KB, 1000 * KB)).toBeTruthy();
  expect(await put(5 * KB, 5 * KB)).toBeTruthy();
  // Both grow by 100 KB: from nothing, and from 1000 to 1100 KB. That is refused although 500 KB
  // are free, for this account already has much.
  for (const replaced of [0, 1000 * KB]) {
    await expect(put(replaced + 100 * KB, replaced)).rejects.toThrow(/no room/);
  }
});

test("whoever comes into a network with much that he has stored elsewhere keeps nobody there from sending", async () => {
  const limits = { fileBytesInAll: 1000 * KB, storedPercentByAddress: 25 };
  const server = await serverWith({ limits });
  const from = (address: string) => signUpRaw({ url: server.url, address });
  const eve = await from("192.0.2.1");
  // Nearly all of the 250 KB that her address may hold, a quarter of 1000 KB.
  expect((await upload(eve, 240 * KB)).status).toBe("ok");
  const [there, ada] = [await from("192.0.2.2"), await from("192.0.2.2")];
  const { token } = there;
  // With Eve's token the next upload is hers but comes from the neighbours' address. If her 240 KB
  // moved there with her, no more than 10 KB would be left for them.
  there.token = eve.token;
  await upload(there, 1);
  there.token = token;
  // Together 200 KB, which fit into the 250 KB of this address.
  for (const neighbour of [there, ada])
    expect((await upload(neighbour, 100 * KB)).status).toBe("ok");
});

test("whoever uploads all that an address may in a day leaves a little to each neighbour", async () => {
  const limits = { uploadedBytesByAddress: 300 * KB, uploadedBytesAmongMany: 120 * KB };
  const server = await serverWith({ limits });
  const [eve, ada] = [await signUpRaw(server), await signUpRaw(server)];
  const sizes = [200, 100, 100];
  // The answers don't matter here: 400 KB are asked for against 300 KB, so the address has nothing
  // left to give Eve.
  for (const size of sizes) await upload(eve, size * KB);
  expect(await upload(eve, 100 * KB)).toMatchObject(refused("too_many_uploads"));
  // The address is spent, so this comes out of the 120 KB set aside by uploadedBytesAmongMany. A
  // second file would make 200 KB, and is refused.
  expect((await upload(ada, 100 * KB)).status).toBe("ok");
  expect(await upload(ada, 100 * KB)).toMatchObject(refused("too_many_uploads"));
});

test.each([
  ["uploadedBytesByAddress", "too_many_uploads"],
  ["fileBytesInAll", "storage_full"],
])("more accounts get nobody past %s", async (limit, reason) => {
  // The limit under test gets 150 KB, so a second 100 KB is too much. With nothing set aside for
  // newcomers, the second account can't get round the bound on uploads.
  const limits = { [limit]: 150 * KB, uploadedBytesAmongMany: 0 };
  const server = await serverWith({ limits });
  expect((await upload(await signUpRaw(server), 100 * KB)).status).toBe("ok");
  expect(await upload(await signUpRaw(server), 100 * KB)).toMatchObject(refused(reason));
});

test.each([
  [
    "the last of the disk to the database, which could delete nothing on a full one",
    "bytesFree",
    100 * KB * KB,
  ],
  ["the last places for files to others", "placesFree", 900],
] as const)("files leave %s", async (_, kind, left) => {
  // These reserves must hold even where limitsOff is "all".
  const server = await serverWith({ limitsOff: "all" });
  const ada = await signUpRaw(server);
  // Pretends that 100 MB, or 900 places, are left. A file of 100 KB would fit, but what is left is
  // already the reserve.
  const free = vi.spyOn(server.store, kind).mockReturnValue(left);
  expect(await upload(ada, 100 * KB)).toMatchObject(refused("storage_full"));
  // The refusal leaves no empty or half-written file behind.
  expect(await readdir(join(server.dataFolder, "files"))).toEqual([]);
  free.mockRestore();
  expect((await upload(ada, 100 * KB)).status).toBe("ok");
});

// The first beginning stops inside the opening boundary; the second has the part's headers and
// four bytes of its content.
test.each([
  ["before its file", "--b"],
  ["within its file", '--b\r\nContent-Disposition: form-data; name="a"; filename="a"\r\n\r\nsome'],
])("an upload that breaks off %s gives its space back", async (_, beginning) => {
  const server = await serverWith({ limits: { fileBytes: 150 * KB } });
  const ada = await signUpRaw(server);
  const filesOnDisk = async () => (await readdir(join(server.dataFolder, "files"))).length;
  const headers = {
    Authorization: `Bearer ${ada.token}`,
    "Content-Type": "multipart/form-data; boundary=b",
    "Content-Length": 100 * KB,
  };
  // The headers promise 100 KB that don't come, and the request stays open.
  const stalled = request(`${server.url}/v9/api/aws/uploadfilesv2`, { method: "POST", headers });
  // Destroying the request raises an error event, which would end the test run if nobody listened.
  stalled.on("error", () => {}).write(beginning);
  // The file shows that the server has begun with the upload. Before that, the next line would
  // prove nothing.
  await eventually(filesOnDisk).toBe(1);
  // 100 KB promised and 100 KB sent are more than the 150 KB of the account.
  expect(await upload(ada, 100 * KB)).toMatchObject(refused("storage_full"));

  stalled.destroy();
  // The server learns of the break a little later, so the upload is repeated until it passes.
  await eventually(async () => (await upload(ada, 100 * KB)).status).toBe("ok");
  // The one file is the upload that has just passed; that of the broken one is gone.
  expect(await filesOnDisk()).toBe(1);
  expect(server.logged).toEqual([]);
});

test("who announces much and sends little keeps nobody out, and is refused once it no longer fits", async () => {
  const server = await serverWith({ limits: { fileBytesInAll: 250 * KB } });
  const [ada, bob] = [await signUpRaw(server), await signUpRaw(server)];
  const form = new Response(formWith(new Uint8Array(200 * KB)));
  // Building the form in memory gives its exact length and boundary, so that it can be sent in two
  // stretches by hand.
  const body = Buffer.from(await form.arrayBuffer());
  const headers = {
    Authorization: `Bearer ${ada.token}`,
    "Content-Type": form.headers.get("Content-Type") ?? "",
    "Content-Length": body.length,
  };
  const slow = request(`${server.url}/v9/api/aws/uploadfilesv2`, { method: "POST", headers });
  // Listens before anything is written, so that an early answer isn't missed.
  const answered = once(slow, "response");
  slow.write(body.subarray(0, 50 * KB));
  await eventually(() => readdir(join(server.dataFolder, "files"))).toHaveLength(1);
  // Ada has promised 200 KB and sent 50. If the promise counted in full, Bob's 100 KB would go
  // beyond the 250 KB.
  expect((await upload(bob, 100 * KB)).status).toBe("ok");

  // With Bob's 100 KB stored, Ada's 200 KB no longer fit, so she is the one refused.
  slow.end(body.subarray(50 * KB));
  const [answer] = await answered;
  expect(await json(answer)).toMatchObject(refused("storage_full"));
  // Bob now has 200 KB. That fits because what Ada had sent has been given back.
  expect((await upload(bob, 100 * KB)).status).toBe("ok");
});

test.each<[string, (ada: RawPerson, store: Store) => unknown]>([
  ["its account is closed", (ada) => ada.change("POST users/deactive")],
  [
    "another phone takes the account over",
    ({ number }, { devices }) => devices.makePrimary({ account: number, udid: "another" }),
  ],
  ["the PIN is changed elsewhere", ({ number }, { tokens }) => tokens.outdate(number)],
])("a picture that is still arriving when %s isn't kept", async (_, interrupt) => {
  const server = await serverWith({});
  const ada = await signUpRaw(server);
  const filesOnDisk = () => readdir(join(server.dataFolder, "files"));
  const headers = {
    Authorization: `Bearer ${ada.token}`,
    "Content-Type": "multipart/form-data; boundary=b",
  };
  // Without a Content-Length Node sends the body in chunks, so it can stay open as long as the
  // test needs.
  const late = request(`${server.url}/v9/api/aws/uploadprofile`, { method: "POST", headers });
  const answered = once(late, "response");
  late.write('--b\r\nContent-Disposition: form-data; name="a"; filename="a"\r\n\r\nGIF89a');
  // Waits until the upload has passed the check of its token; interrupted any earlier, it would be
  // turned away at the start.
  await eventually(filesOnDisk).toHaveLength(1);
  await interrupt(ada, server.store);
  // Completes the form, so that nothing but the lost right to upload can keep the picture out.
  late.end("\r\n--b--\r\n");
  await answered;
  expect(await filesOnDisk()).toEqual([]);
  expect(server.store.files.bytesOf(ada.number)).toBe(0);
});

const abuse = { module: "user", identifier: "1", quon: "000000999", contentTitle: "Spam" };

// biome-ignore format: one case a line
test.each([
  ["links", "GET users/sharelink", undefined],
  ["links", "GET users/reset", undefined],
  ["abuseReports", "POST users/reportcontent", abuse],
  ["abuseReportsByAddress", "POST users/reportcontent", abuse],
  ["mailsByAddress", "POST usersRecovery/sendmailcd", { email: "someone@example.org" }],
])("%s bounds what %s leaves behind", async (limit, endpoint, body) => {
  // The limit under test is 2, so the third request is the one that must be refused.
  const ada = await signUpRaw(await serverWith({ limits: { [limit]: 2 } }));
  await ada.read(endpoint, body);
  await ada.ask(endpoint, body);
  expect(await ada.ask(endpoint, body)).toMatchObject(refused("too_many_requests"));
});

test("guesses have an end, though each comes from a new device", async () => {
  // Six guesses follow, each from a new device. The limits of 4 let four of them be answered, and
  // the last two are cut off.
  const limits = {
    ...{ missedLookupsByAddress: 2, wrongSecretsByAddress: 2 },
    ...{ missedLookupsByAllThere: 4, wrongSecretsByAllThere: 4 },
  };
  const server = await serverWith({ limits });
  const people = [await signUpRaw(server), await signUpRaw(server)];
  async function answersTo(guess: (turn: number) => [endpoint: string, body?: object]) {
    const answers: string[] = [];
    for (let turn = 0; turn < 6; turn++) {
      const device = await openRawDevice(server);
      answers.push(JSON.stringify((await device.ask(...guess(turn))).data));
    }
    // Keeps of an answer just the words that tell how it ended, so that the six can be compared as
    // one list.
    return answers.map((text) => /Too many|is wrong|No account/.exec(text)?.[0]);
  }
  const end = ["Too many", "Too many"];
  // Changes between two accounts, so that each gets three guesses, and a count by account alone
  // would be slower to fill.
  const pins = await answersTo((turn) => [
    "POST users/confirmlogin",
    { userNumber: people[turn % 2]?.number, pin: "0".repeat(64) },
  ]);
  expect(pins).toEqual([...Array(4).fill("is wrong"), ...end]);
  const numbers = await answersTo((turn) => [`GET account/checknum?userNumber=10000000${turn}`]);
  expect(numbers).toEqual([...Array(4).fill("No account"), ...end]);
  server.logged.splice(0);
});

test("a full list of contacts takes nobody new, but those on it can still be blocked", async () => {
  const server = await serverWith({ limits: { contacts: 1 } });
  const [ada, bob, cy] = [
    await signUpRaw(server),
    await signUpRaw(server),
    await signUpRaw(server),
  ];
  await ada.read("POST userFriend", { friendNumber: bob.number });
  expect((await ada.ask("POST userFriend", { friendNumber: cy.number })).status).toBe("error");
  // Bob has his place on the list already, so blocking him needs no new one.
  await ada.read("POST userFriend/block", { friendNumber: bob.number });
});

test("signing in again and again piles up neither tokens nor devices", async () => {
  const server = await serverWith({});
  const ada = await signUpRaw(server);
  // A placeholder can't stand for a table's name, so it is put into the text; the names come from
  // this test alone. The empty schema will do, as the rows are merely counted.
  const count = (table: string) =>
    server.store.db.all(z.object({}), `SELECT 1 FROM ${table} WHERE account = ?`, ada.number)
      .length;
  async function signInOften() {
    for (let turn = 0; turn < 12; turn++) {
      const next = await openRawDevice(server);
      await next.read("POST users/confirmlogin", { userNumber: ada.number, pin: ada.pin });
    }
    // Asked for after the loop, since the sign-ins may have changed which device is the primary
    // one.
    const deviceUdid = server.store.devices.primaryOf(ada.number)?.udid;
    for (let turn = 0; turn < 12; turn++) {
      await ada.read("POST transporter/ntksync", {
        userNumber: ada.number,
        password: ada.password,
        deviceUdid,
      });
    }
    return count("devices") + count("tokens");
  }
  // As many as are remembered for having lost the account.
  const { devices, tokens } = server.store;
  // Gives the account a long past: 100 replaced devices with two tokens each.
  for (let past = 0; past < 100; past++) {
    const device = { account: ada.number, udid: `${past}` };
    devices.setRole(device, "replaced");
    for (const kind of ["recovery", "user"] as const) tokens.issue({ kind, ...device });
  }
  // The first round brings the tables to their usual size, so its count is dropped. The second
  // gives the measure that the third may not exceed.
  await signInOften();
  const rows = await signInOften();
  expect(await signInOften()).toBeLessThanOrEqual(rows);
});

test("a phone's sessions with its backup don't pile up", async () => {
  const server = await serverWith({});
  const ada = await signUpRaw(server);
  for (let turn = 0; turn < 12; turn++) await ada.change("POST /api/generate/aws");
  // Ten of the twelve sessions are left.
  expect(server.store.db.all(z.object({}), "SELECT 1 FROM objectSessions")).toHaveLength(10);
});

test("a number that isn't reserved is refused before anything is hashed", async () => {
  // With no place to wait for a hash, whoever gets that far hears "busy". The answer thus tells
  // which check came first.
  const stranger = await openRawDevice(await serverWith({ limits: { hashesWaiting: 0 } }));
  const registration = {
    userName: "Eve",
    publicKey: "key",
    password: "0".repeat(64),
    pin: await pinPair("1234"),
    pinStatus: "FOUR",
  };
  const register = async (userNumber: string) =>
    (await stranger.ask("POST users/register", { ...registration, userNumber })).data;
  expect(await register("123456789")).toMatch(/no longer reserved/);
  // The same registration with a reserved number passes the first check and is stopped at the
  // hashing.
  expect(await register(await stranger.read("POST numbers/allocate", {}, "userNumber"))).toMatch(
    /busy/,
  );
});

test("requests sent together on one connection are answered in turn, and a flood of them cuts it", async () => {
  const server = await serverWith({});
  const asking = (times: number, path = "/page.css") => {
    const connection = createConnection(server.port, "127.0.0.1");
    // Writes all the requests in one go, without waiting for answers.
    connection.write(`GET ${path} HTTP/1.1\r\nHost: x\r\n\r\n`.repeat(times));
    onTestFinished(() => void connection.destroy());
    return connection;
  };
  let answers = "";
  // An answer may come in several pieces, or several in one, so the text is gathered before it is
  // searched.
  asking(5).on("data", (text) => {
    answers += text;
  });
  await eventually(() => answers.match(/200 OK/g)).toHaveLength(5);
  // What arrives must be read, even if nobody wants it, or the end of the connection might go
  // unnoticed.
  await once(asking(500).resume(), "close");
  // Sockets take their requests before the routes do.
  await once(asking(500, `${SOCKET_PATH}/?EIO=4&transport=polling&sid=x`).resume(), "close");
});

test("of requests that take long, only one keeps the sockets waiting at a time", async () => {
  const server = await serverWith({});
  const { token } = await signUpRaw(server);
  const headers = { Authorization: `Bearer ${token}` };
  const ask = async () => {
    const reply = await fetch(`${server.url}/api/getAllCallMetaData/1/1`, { headers });
    return reply.text();
  };
  const askTogether = () => Promise.all(Array.from({ length: 12 }, ask));
  // The connections stay open, so that the next requests arrive at once.
  await askTogether();
  let served = 0;
  // Keeps the thread busy for 50 ms, as a slow synchronous query would. Nothing else runs
  // meanwhile, the sockets included.
  vi.spyOn(server.store.calls, "latest").mockImplementation(() => {
    const end = performance.now() + 50;
    while (performance.now() < end);
    served += 1;
    return [];
  });
  const answers = askTogether();
  let most = 0;
  // Counts how many of the twelve are served within one round of the event loop. Two in one round
  // would keep the sockets waiting for 100 ms.
  while (served < 12) {
    const before = served;
    await nextRound();
    most = Math.max(most, served - before);
  }
  await answers;
  expect(most).toBe(1);
});

test("a stranger's guesses at the recovery address leave its owner the mails, on a new phone too", async () => {
  // If the stranger's guesses used up the one mail, Ada would get none.
  const server = await serverWith({ limits: { mails: 1, wrongSecretsByDevice: 1 } });
  const [ada, stranger] = [await signUpRaw(server), await openRawDevice(server)];
  server.store.accounts.update(ada.number, { recoveryEmail: "ada@example.org" });
  const request = `POST usersRecovery/requestcode?userNumber=${ada.number}&email=`;
  // The first guess is told that it is wrong; the second is over the one allowed to a device.
  for (const reason of ["not_matched", "too_many_requests"]) {
    expect(await stranger.ask(`${request}eve@example.org`, {})).toMatchObject(refused(reason));
  }
  // First the phone that has the account, then one that the account has not seen.
  for (const device of [ada, await openRawDevice(server)]) {
    await device.read(`${request}ada@example.org`, {});
  }
});

test("whoever knows the recovery address, and has codes mailed there, keeps its owner from none", async () => {
  const server = await serverWith({ limits: { mails: 2, mailsAmongMany: 1 } });
  const ada = await signUpRaw(server);
  server.store.accounts.update(ada.number, { recoveryEmail: "ada@example.org" });
  const askFrom = async (address: string) => {
    // A new device for each wish, so that a count by device would stop nobody.
    const device = await openRawDevice({ url: server.url, address });
    const wish = { userNumber: ada.number, email: "ada@example.org" };
    return device.ask("POST usersRecovery/requestcode", wish);
  };
  // Uses up what one address can get of the mails. After that it is refused, while a second
  // address still has its code sent.
  for (let times = 0; times < 3; times++) await askFrom("192.0.2.1");
  expect(await askFrom("192.0.2.1")).toMatchObject(refused("too_many_requests"));
  expect((await askFrom("192.0.2.2")).status).toBe("ok");
});

test("whoever has all the mails of a shared address sent keeps nobody there from his own code", async () => {
  const server = await serverWith({ limits: { mailsByAddress: 2 } });
  const [ada, eve] = [await signUpRaw(server), await signUpRaw(server)];
  server.store.accounts.update(ada.number, { recoveryEmail: "ada@example.org" });
  const flood = () => eve.ask("POST usersRecovery/sendmailcd", { email: "eve@example.org" });
  // Two mails are the whole limit of the address, so the third fails.
  for (const status of ["ok", "ok", "error"])
    expect(await flood()).toHaveProperty("status", status);
  const wish = { userNumber: ada.number, email: "ada@example.org" };
  // Comes from the same address as the flood, on a new device, and must still succeed.
  await (await openRawDevice(server)).read("POST usersRecovery/requestcode", wish);
});
