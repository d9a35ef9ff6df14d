/*
 * Runs whole servers and checks how they start, stop, restart, clear out and report trouble,
 * mostly over real connections. One server is shared and some tests restart it, so its accounts
 * outlive a single test; tests that need other settings, or that harm a server, start their own.
 * Where time matters, the fake clock has to be in place before the restart, because only timers
 * made after that obey it. Spies on the store are set after the restart, as startServer opens a
 * new store each time.
 */
import { once } from "node:events";
import { chmod, mkdir, mkdtemp, readdir, rm, stat, writeFile } from "node:fs/promises";
import { type IncomingMessage, request } from "node:http";
import { connect } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setImmediate as nextRound } from "node:timers/promises";
import { takeFaults } from "@testing/faults";
import { startTestServer, type TestServer } from "@testing/network/server";
import { signUpRaw } from "@testing/raw/rawApi";
import { openRawSocket } from "@testing/raw/rawSocket";
import { io } from "socket.io-client";
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from "vitest";
import { createHash } from "@/wire/digest";
import { startServer } from "./server";
import { readSettings } from "./settings";
import { DAY, HOUR } from "./time";

const ENDED_IN_FEBRUARY_2024 =
  "MIIBEDCBtgIBATAKBggqhkjOPQQDAjAUMRIwEAYDVQQDDAlsb2NhbGhvc3QwHhcNMjQwMTAxMDAwMDAwWhcNMjQwMjAxMDAwMDAwWjAUMRIwEAYDVQQDDAlsb2NhbGhvc3QwWTATBgcqhkjOPQIBBggqhkjOPQMBBwNCAARVlU+KSBbz5Do0D1XKa73VydRPYW0LLRQ6XTpUxaLMULEUpHaP0DK58Y/EokjHGiTDPoT4R2eXbfkacef+rW1IMAoGCCqGSM49BAMCA0kAMEYCIQDrpo8He0MSGQb6Fx6j3KInA5AcLaZT/H3yiCjvjOEnBwIhAMtYi4t1oPwcKdFBd/TX9IzDyS3U+A+2bBwd1yYM9Pm/";
const ITS_KEY =
  "MIGHAgEAMBMGByqGSM49AgEGCCqGSM49AwEHBG0wawIBAQQgxANxuhYsT6BZftP3/abopYN9U4WtwL2zse/yMCX6dLqhRANCAARVlU+KSBbz5Do0D1XKa73VydRPYW0LLRQ6XTpUxaLMULEUpHaP0DK58Y/EokjHGiTDPoT4R2eXbfkacef+rW1I";
const pem = (kind: string, content: string) =>
  `-----BEGIN ${kind}-----\n${content}\n-----END ${kind}-----\n`;

let server: TestServer;
beforeAll(async () => {
  server = await startTestServer();
});
afterAll(() => server.stop());

test("it stops under an open socket, and comes back with its accounts and tokens", async () => {
  const ada = await signUpRaw(server, "Ada");
  const socket = io(server.url, {
    path: "/bridge",
    transports: ["websocket"],
    reconnection: false,
  });
  // Without this wait, the restart could come before the socket is open, and the test would show
  // nothing about open ones.
  await new Promise<void>((resolve) => socket.on("connect", resolve));
  await server.restart();
  socket.close();
  expect(await ada.read("GET users", undefined, "userName")).toBe("Ada");
  expect((await fetch(`${server.url}/`)).status).toBe(200);
});

test("a connection is kept for longer than proxies keep theirs, or what is just being sent on it is lost", async () => {
  const { headers } = await fetch(`${server.url}/`);
  const seconds = /timeout=(\d+)/.exec(headers.get("Keep-Alive") ?? "")?.[1];
  // Without the header this is NaN, which fails too. The server's two minutes are announced as
  // 120.
  expect(Number(seconds)).toBeGreaterThan(75);
});

test("a stop waits neither for a phone that doesn't read nor for all who wait for a hash", async () => {
  const busy = await startTestServer({ hashCost: 15 });
  const deaf = await openRawSocket(busy, await signUpRaw(busy));
  deaf.stopReading();
  const crowd = Array.from({ length: 50 }, () => signUpRaw(busy));
  // Listens to every sign-up at once, so those that fail during the stop don't count as unhandled
  // rejections.
  const signUps = Promise.allSettled(crowd);
  // Once the first is through, hashing is under way while others still wait.
  await Promise.race(crowd);
  const startedAt = performance.now();
  await busy.stop();
  // Such a phone would take thirty seconds, and the hashes as long.
  expect(performance.now() - startedAt).toBeLessThan(15_000);
  // Shows that some sign-ups were indeed still waiting. Had all been done before the stop, its
  // speed would prove nothing.
  expect((await signUps).some(({ status }) => status === "rejected")).toBe(true);
});

test("a phone that polls its way in as the server stops isn't told that it may not", async () => {
  const leaving = await startTestServer();
  const line = connect(leaving.port, "127.0.0.1");
  line.write("GET /bridge/?EIO=4&transport=polling HTTP/1.1\r\nHost: a\r\n");
  // By the time that this is answered, the half request has been read.
  await fetch(leaving.url);
  // Not awaited yet: the request has to be completed while the stop is going on.
  const stopped = leaving.stop();
  // The empty line ends the head, and only now is there a request to answer.
  line.write("\r\n");
  const [answer] = await once(line, "data");
  expect(String(answer)).toMatch(/^HTTP\/1.1 503 /);
  await stopped;
});

test("a request whose sender has hung up is finished before the server stops", async () => {
  // The high cost makes the hash slow, so the line can be cut while the request is still at work.
  const slow = await startTestServer({ hashCost: 15 });
  onTestFinished(() => slow.stop());
  const { token, number, password } = await signUpRaw(slow, "Ada");

  const change = { Password: await createHash("new"), CurrentPassword: password };
  const body = JSON.stringify(change);
  // The length passed in counts characters, which equals bytes only as long as the body is plain
  // ASCII.
  const head = (endpoint: string, length: number) =>
    `${endpoint} HTTP/1.1\r\nHost: a\r\nAuthorization: Bearer ${token}\r\nContent-Type: application/json\r\nContent-Length: ${length}\r\n\r\n`;
  const line = connect(slow.port, "127.0.0.1");
  const find = vi.spyOn(slow.store.tokens, "find");
  line.write(head("POST /v9/api/users/changepassword", body.length) + body);
  // The route has begun once it looks for the token.
  await expect.poll(() => find.mock.calls.length).toBeGreaterThan(0);
  line.destroy();
  // The stop within this restart waits for work under way, for ten seconds at most, before it
  // closes the store. The change is then read from the store opened afterwards.
  await slow.restart();
  expect(slow.store.accounts.get(number).profile.isPsdChange).toBe(true);
});

test("what a killed server has left half written goes, even if nothing else can be cleared out", async () => {
  vi.useFakeTimers({ toFake: ["setInterval", "clearInterval"] });
  onTestFinished(() => void vi.useRealTimers());
  // Makes the server set its interval on the fake clock. setTimeout stays real, since shutDown
  // needs it to cut lines that don't close.
  await server.restart();
  vi.spyOn(server.store, "sweep").mockImplementationOnce(() => {
    throw new Error("The disk is full");
  });
  const folder = join(server.dataFolder, "files");
  await writeFile(join(folder, "half.part"), "");
  vi.advanceTimersByTime(5 * 60_000);
  // Expects the whole folder to be empty, so no earlier test may leave a file on the shared
  // server.
  await expect.poll(() => readdir(folder)).toEqual([]);
  expect(takeFaults()).toHaveLength(1);
});

test("what waits for phones outlasts a clock that is two days ahead for a moment", async () => {
  vi.useFakeTimers({ toFake: ["setInterval", "clearInterval", "Date"] });
  onTestFinished(() => void vi.useRealTimers());
  await server.restart();
  const sweep = vi.spyOn(server.store, "sweep");
  const now = Date.now();
  vi.setSystemTime(now + 2 * DAY);
  vi.advanceTimersByTime(5 * 60_000);
  // The clock is right again: six minutes after the beginning, of which the fake timers have run
  // five. Setting the time fires no timers by itself.
  vi.setSystemTime(now + 6 * 60_000);
  expect(sweep).not.toHaveBeenCalled();
  vi.advanceTimersByTime(5 * 60_000);
  await expect.poll(() => sweep.mock.calls.length).toBe(1);
});

test.each(["at the start", "at two starts", "later"])(
  "a clock that is a month ahead %s takes nothing from those who were here",
  async (moment) => {
    vi.useFakeTimers({ toFake: ["setInterval", "clearInterval", "Date"] });
    onTestFinished(() => void vi.useRealTimers());
    const month = 30 * DAY;
    /** With the rounds that fall into it, or their beginning. */
    async function pass(time: number): Promise<void> {
      vi.advanceTimersByTime(time);
      // The rounds go on in promises, which advancing the timers doesn't wait for. This
      // setImmediate isn't faked and gives them a real turn.
      await nextRound();
    }
    if (moment === "later") await server.restart();
    vi.setSystemTime(Date.now() + month);
    if (moment !== "later") await server.restart();
    // The second start finds a server that has already run for an hour, and taken in an account,
    // under the wrong clock.
    if (moment === "at two starts") {
      await pass(HOUR);
      await signUpRaw(server);
      await server.restart();
    }
    const sweep = vi.spyOn(server.store, "sweep");
    await pass(HOUR);
    vi.setSystemTime(Date.now() - month);
    await pass(HOUR);
    expect(sweep).not.toHaveBeenCalled();
    // Holding back must not last for good: within a day of the right time, clearing out begins
    // again.
    await pass(DAY);
    await expect.poll(() => sweep.mock.calls.length).toBeGreaterThan(0);
  },
);

test("the address to watch fails where nothing can be written, or soon can't", async () => {
  const watched = await startTestServer();
  onTestFinished(() => watched.stop());
  const status = async () => (await fetch(`${watched.url}/health`)).status;
  const { db } = watched.store;
  db.run("PRAGMA query_only = ON");
  expect(await status()).toBe(500);
  db.run("PRAGMA query_only = OFF");
  // Each kind is restored before the next, so each has to fail the check alone.
  for (const kind of ["bytesFree", "placesFree"] as const) {
    const free = vi.spyOn(watched.store, kind).mockReturnValue(900);
    expect(await status()).toBe(500);
    free.mockRestore();
  }
  expect(await status()).toBe(200);
  // One fault for the refused write and one for each of the two kinds; the last, good answer adds
  // none.
  expect(takeFaults()).toHaveLength(3);
});

test.each([
  ["https://chat.example.org", "chat.example.org", "max-age=31536000"],
  ["https://chat.example.org", "localhost:4600", null],
  ["http://chat.example.org", "chat.example.org", null],
])(
  "known as %s and asked as %s, it wants HTTPS for good: %s",
  async (publicUrl, host, expected) => {
    const named = await startTestServer({ publicUrl });
    onTestFinished(() => named.stop());
    const [reply]: IncomingMessage[] = await once(
      request(`${named.url}/`, { headers: { Host: host } }).end(),
      "response",
    );
    // The body isn't read, so resume() lets it drain. A missing header becomes null, as in the
    // table.
    expect(reply?.resume().headers["strict-transport-security"] ?? null).toBe(expected);
  },
);

test("a folder that the operator has made keeps its content from others on the machine", async () => {
  const folder = await mkdtemp(join(tmpdir(), "yarvo-open-"));
  onTestFinished(() => rm(folder, { recursive: true }));
  await mkdir(join(folder, "files"), { mode: 0o755 });
  // mkdtemp makes a folder for its owner only, so it has to be opened up to resemble one made by
  // hand.
  await chmod(folder, 0o755);
  await writeFile(join(folder, "yarvo.db"), "", { mode: 0o644 });
  const open = await startTestServer({ dataFolder: folder });
  const names = await readdir(folder);
  // Looked at while the server runs, because SQLite removes the -wal file when the last connection
  // closes.
  const modes = await Promise.all(names.map(async (name) => (await stat(join(folder, name))).mode));
  await open.stop();
  expect(names).toContain("yarvo.db-wal");
  // These bits are the rights of the group and of others: 0o644 leaves 0o044 and is listed, 0o600
  // leaves 0 and is not.
  expect(modes.filter((mode) => mode & 0o077)).toEqual([]);
});

test("an expired certificate is told of at the start", async () => {
  const folder = await mkdtemp(join(tmpdir(), "yarvo-tls-"));
  onTestFinished(() => rm(folder, { recursive: true }));
  const tls = { certFile: join(folder, "cert.pem"), keyFile: join(folder, "key.pem") };
  await writeFile(tls.certFile, pem("CERTIFICATE", ENDED_IN_FEBRUARY_2024));
  await writeFile(tls.keyFile, pem("PRIVATE KEY", ITS_KEY));
  const secure = await startTestServer({ tls });
  onTestFinished(() => secure.stop());
  // The server starts all the same, and this has to be the only line it logs.
  expect(secure.logged).toEqual([
    "The certificate in YARVO_TLS_CERT ran out on 2024-02-01, so no browser connects.",
  ]);
});

// Units count in steps of 1024, and a bare number is in bytes: "2 MB" is 2,097,152.
test.each([
  ["50G", 50 * 1024 ** 3],
  ["1000", 1000],
  ["2 MB", 2 * 1024 ** 2],
])("a size may be written as %s", (written, bytes) => {
  const { limits } = readSettings({ YARVO_LIMIT_FILE_BYTES_IN_ALL: written });
  expect(limits.fileBytesInAll).toBe(bytes);
});

test("what keeps it from starting is said, with the setting that helps", async () => {
  const { dataFolder, port } = server;
  const file = join(dataFolder, "a-file");
  await writeFile(file, "");
  const usual = { YARVO_SITE: "none", YARVO_PORT: "0", YARVO_DATA: join(dataFolder, "second") };
  // Being async, it turns an error thrown by readSettings into a rejection, like those of
  // startServer.
  const start = async (environment: Record<string, string>) =>
    startServer(readSettings({ ...usual, ...environment }));

  // The port is tried after the data is opened, so this start also creates the "second" folder
  // that the last cases write to. It closes its store again when it fails.
  await expect(start({ YARVO_PORT: String(port) })).rejects.toThrow(/is in use.*YARVO_PORT/);
  await expect(start({ YARVO_DATA: join(file, "data") })).rejects.toThrow(/YARVO_DATA/);
  await expect(start({ YARVO_SITE: dataFolder })).rejects.toThrow(/npm run build.*YARVO_SITE/);
  await expect(start({ YARVO_PORT: "many" })).rejects.toThrow(/YARVO_PORT: expected a whole/);
  await expect(start({ YARVO_LIMIT_FILE_BYTES: "much" })).rejects.toThrow(/a size like "50G"/);
  await expect(start({ YARVO_TLS_CERT: file })).rejects.toThrow(/YARVO_TLS_KEY/);
  await expect(start({ YARVO_TURN_URLS: "turn:a.example" })).rejects.toThrow(/YARVO_TURN_SECRET/);
  await expect(start({ YARVO_RELAY_ADDRESS: "203.0.113.9" })).rejects.toThrow(/RELAY_ADDRESS/);
  await writeFile(join(usual.YARVO_DATA, "group-keys.secret"), "");
  await expect(start({})).rejects.toThrow(/group-keys.*damaged/);
  // Another folder would have no accounts in it.
  await writeFile(join(usual.YARVO_DATA, "yarvo.db"), "damaged");
  // The key file is still damaged, but the database is opened first, so its error is the one
  // reported. As the file exists, the advice is to restore a copy, not to name another folder.
  await expect(start({})).rejects.toThrow(/not a database.*restore a copy/);
});
