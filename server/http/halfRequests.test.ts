/*
 * Opens bare TCP connections to a test server, leaves requests unfinished or answers unread on
 * them, and checks who is cut and who still gets an answer. The server runs in the test's own
 * process, so a spy on a Node prototype, a shifted clock or a faked interval acts on it as well.
 * Most tests lower a limit, pile up more lines than it allows, and then send a proper request or
 * look at which lines have closed. Whatever a test starts or replaces is handed to
 * `onTestFinished`, so nothing reaches into the next test.
 */
import { once } from "node:events";
import { readdir, stat } from "node:fs/promises";
import { IncomingMessage, ServerResponse } from "node:http";
import { connect, type Socket } from "node:net";
import { join } from "node:path";
import { setTimeout as delay, setImmediate as nextRound } from "node:timers/promises";
import { startTestServer, type TestServer } from "@testing/network/server";
import { formWith, signUpRaw } from "@testing/raw/rawApi";
import { addDevice } from "@testing/raw/rawSocket";
import { describe, expect, onTestFinished, test, vi } from "vitest";
import { objectHeaders } from "@/wire/objects";
import type { Settings } from "../settings";

/**
 * Stops after one header, without the blank line that would end the head, so that each use adds
 * its own headers. Tests also swap "Host: a\r\n" and "/v9" by exact match, and a changed spelling
 * here would leave those replacements without effect.
 */
const POST = "POST /v9/api/auth/device HTTP/1.1\r\nHost: a\r\n";
/**
 * The keys serve as test names too. Each declared length of 900000 is far above what follows it,
 * and the chunked body has one chunk of one byte but no closing chunk of length zero, so the
 * server has to go on waiting.
 */
const HALVES = {
  "half a head": "GET / HTTP/1.1\r\nHost: ",
  "a body without its end": `${POST}Content-Type: application/json\r\nContent-Length: 900000\r\n\r\n{`,
  "a body of unknown length": `${POST}Content-Type: application/json\r\nTransfer-Encoding: chunked\r\n\r\n1\r\n{\r\n`,
  "half a file": `${POST}Content-Type: multipart/form-data; boundary=b\r\nContent-Length: 900000\r\n\r\n--b\r\n`,
  "half of what nobody asked for": `${POST.replace("/v9", "/nowhere")}Content-Length: 900000\r\n\r\nx`,
};

const SIZE = 50_000;
/** More than the two ends of a connection hold. */
const SIZE_OF_FILM = 16 * 1024 * 1024;

/**
 * Vitest runs these hooks last to first, so lines opened later are destroyed before the server is
 * told to stop.
 */
async function serverWith(settings: Partial<Settings>) {
  const server = await startTestServer(settings);
  onTestFinished(server.stop);
  return server;
}

/**
 * Resolves once the line is connected and the text handed over, which doesn't mean that the server
 * has read it. Tests that depend on that wait for something more.
 */
async function send({ port }: TestServer, beginning: string): Promise<Socket> {
  const line = connect(port, "127.0.0.1");
  onTestFinished(() => void line.destroy());
  // A line that the server cuts may fail with a reset, which would throw without a listener.
  // Reading on matters as well: a socket with unread data doesn't get to its end, and `closed`
  // would stay false.
  line.on("error", () => {}).resume();
  await once(line, "connect");
  line.write(beginning);
  return line;
}

/** Of a file that is far from whole. */
function beginUpload(server: TestServer, { token }: { token: string }, brought: number) {
  // The part is opened but its closing boundary never sent. With `brought` at 0 the server gets
  // the part's head and not one byte of the file.
  const head = `POST /v9/api/aws/uploadfilesv2 HTTP/1.1\r\nHost: a\r\nAuthorization: Bearer ${token}`;
  const type = "Content-Type: multipart/form-data; boundary=b\r\nContent-Length: 900000";
  const part = 'Content-Disposition: form-data; name="file"; filename="a"';
  return send(server, `${head}\r\n${type}\r\n\r\n--b\r\n${part}\r\n\r\n${"x".repeat(brought)}`);
}

/**
 * Written straight into the store, so that no sign-up counts against the limit under test. The
 * numbers begin at 300000000 to have nine digits, and each account gets one device.
 */
const strangersOf = ({ store }: TestServer, length: number) =>
  Array.from({ length }, (_, index) => {
    const number = String(300_000_000 + index);
    store.accounts.create(number, "key", { userName: "Somebody" });
    return addDevice(store, number, "primary");
  });

test.each(Object.entries(HALVES))(
  "a hundred times %s keep nobody out, not even behind the same address",
  async (_, half) => {
    const limits = { connectionsByAddress: 40, requestKbByAddress: 2000 };
    const server = await serverWith({ limits, trustedProxies: [] });
    await Promise.all(Array.from({ length: 100 }, () => send(server, half)));
    const visit = async () => (await signUpRaw(server)).number;
    expect(await Promise.all([visit(), visit(), visit()])).toHaveLength(3);
  },
);

test("downloads that nobody reads keep nobody out, and make way before what is being read or sent", async () => {
  const server = await serverWith({ limits: { requestKbByAddress: 640 }, trustedProxies: [] });
  const [ada, eve] = [await signUpRaw(server, "Ada"), await signUpRaw(server, "Eve")];
  // More than the two ends of a connection hold.
  const size = 16 * 1024 * 1024;
  const address = await eve.read("POST aws/uploadfilesv2", formWith(new Uint8Array(size)));
  const request = `GET ${new URL(address).pathname} HTTP/1.1\r\nHost: a\r\n\r\n`;
  // The first data shows that the answer has begun. From then on nothing is read, so the buffers
  // of both ends fill up and the rest of the file stays with the server.
  async function begin(): Promise<Socket> {
    const line = await send(server, request);
    await once(line, "data");
    return line.pause();
  }
  /** Each goes on sending, which brings it nothing. */
  async function pile(amount: number): Promise<void> {
    for (let count = 0; count < amount; count++) (await begin()).write("G");
  }
  // The uploads have brought no file bytes and are older than the downloads, so a choice by age or
  // by bytes alone would fall on them.
  const uploads = [await beginUpload(server, ada, 0), await beginUpload(server, ada, 0)];
  await pile(40);
  expect((await ada.ask("GET users")).status).toBe("ok");
  expect(uploads.map(({ closed }) => closed)).toEqual([false, false]);
  const slow = await begin();
  await pile(5);
  slow.resume();
  // The answer's head comes on top of the file, so more than `size` bytes means that the whole
  // file has arrived.
  await expect.poll(() => slow.bytesRead).toBeGreaterThan(size);

  // Bound before the spy is set, since the replacement would otherwise call itself without end.
  const now = performance.now.bind(performance);
  const later = vi.spyOn(performance, "now").mockImplementation(() => now() + 11_000);
  onTestFinished(() => later.mockRestore());
  // Not awaited yet, so that the new lines pile up while this download is under way.
  const photo = fetch(address).then((answer) => answer.arrayBuffer());
  await pile(15);
  expect((await photo).byteLength).toBe(size);
});

test("a new connection whose request has yet to be read keeps its place", async () => {
  const server = await serverWith({ limits: { connectionsByAddress: 10 }, trustedProxies: [] });
  // These take up all ten places with requests that are being answered, so none of them counts as
  // idle.
  for (let count = 0; count < 10; count++) await send(server, HALVES["a body without its end"]);
  // Gives the server some turns of its event loop to read the ten requests. A connection stays
  // among the idle until its request is seen.
  for (let round = 0; round < 20; round++) await nextRound();
  // Both come when all places are taken. The second finds the first as the only idle one, but
  // `makeWay` spares it for its first 250 milliseconds and has to cut a half request instead. Only
  // the first is kept in a variable, as the second is there to push.
  const [line] = [await send(server, ""), await send(server, "")];
  line.write("GET /health HTTP/1.1\r\nHost: a\r\n\r\n");
  expect(String(await once(line, "data"))).toContain("200 OK");
});

test("the account that has most under way makes way, and not whoever is slow", async () => {
  const limits = { requestKbByAddress: 200 };
  const server = await serverWith({ limits, trustedProxies: [] });
  const [ada, eve] = [await signUpRaw(server, "Ada"), await signUpRaw(server, "Eve")];
  const slow = await beginUpload(server, ada, 0);
  // Ada's upload has brought least of all, yet she has one under way and Eve twenty, so it is Eve
  // who has to make way.
  for (let count = 0; count < 20; count++) await beginUpload(server, eve, 5000);
  expect((await ada.ask("GET users")).status).toBe("ok");
  expect(slow.closed).toBe(false);
});

// Ada has six transfers and each stranger just one, so the account with most would be hers. What
// has to save her lines is that they have moved since the clock went on.
test("what moves, however slowly, isn't cut for the half requests of many accounts", async () => {
  const server = await serverWith({ limits: { requestKbByAddress: 3200 }, trustedProxies: [] });
  const ada = await signUpRaw(server, "Ada");
  const strangers = strangersOf(server, 150);
  const size = 16 * 1024 * 1024;
  const address = await ada.read("POST aws/uploadfilesv2", formWith(new Uint8Array(size)));
  const request = `GET ${new URL(address).pathname} HTTP/1.1\r\nHost: a\r\n\r\n`;
  const three = (begin: () => Promise<Socket>) => Promise.all([begin(), begin(), begin()]);
  const downloads = await three(async () => (await send(server, request)).pause());
  const uploads = await three(() => beginUpload(server, ada, 0));
  for (const stranger of strangers.slice(0, 94)) await beginUpload(server, stranger, 5000);

  const now = performance.now.bind(performance);
  // The 94 half uploads fall 25 seconds behind at one stroke. Ada's lines move only after this, so
  // they are the ones with recent progress.
  const later = vi.spyOn(performance, "now").mockImplementation(() => now() + 25_000);
  onTestFinished(() => later.mockRestore());
  for (const line of uploads) line.write("x".repeat(50_000));
  for (const line of downloads) {
    line.resume();
    await expect.poll(() => line.bytesRead).toBeGreaterThan(size / 2);
    line.pause();
  }
  // The other 56 arrive now and need room, which should come from the lines that have stood still.
  for (const stranger of strangers.slice(94)) await beginUpload(server, stranger, 5000);
  expect((await ada.ask("GET users")).status).toBe("ok");
  expect([...uploads, ...downloads].map(({ closed }) => closed)).toEqual(Array(6).fill(false));
  // A paused line doesn't notice that its other end has closed, so `closed` alone proves little
  // for the downloads. Reading them to the end does.
  for (const line of downloads) line.resume();
  for (const line of downloads) await expect.poll(() => line.bytesRead).toBeGreaterThan(size);
});

describe("what the system has taken of a download, and its caller has yet to read", () => {
  async function begin() {
    const server = await serverWith({ limits: { requestKbByAddress: 640 }, trustedProxies: [] });
    const ada = await signUpRaw(server, "Ada");
    const file = formWith(new Uint8Array(SIZE_OF_FILM));
    const { pathname } = new URL(await ada.read("POST aws/uploadfilesv2", file));
    // Without a replacement the spy passes each call on and merely counts it.
    const written = vi.spyOn(ServerResponse.prototype, "write");
    onTestFinished(() => written.mockRestore());
    async function download({ token }: { token: string }): Promise<Socket> {
      const head = `GET ${pathname} HTTP/1.1\r\nHost: a\r\nAuthorization: Bearer ${token}`;
      const line = await send(server, `${head}\r\n\r\n`);
      await once(line, "data");
      line.pause();
      // Waits until the server can write no more. If 30 writes have been counted and 34 are there
      // after 50 milliseconds, it waits again, and it ends when a wait adds none. The count covers
      // all responses, so nothing else may be answering meanwhile.
      for (let before = 0; before < written.mock.calls.length; await delay(50)) {
        before = written.mock.calls.length;
      }
      return line;
    }
    return { server, ada, download, strangers: strangersOf(server, 25) };
  }

  test("keeps it from being cut for half requests that trickle", async () => {
    const { server, ada, download, strangers } = await begin();
    const line = await download(ada);
    const halves = strangers.slice(0, 18).map((stranger) => beginUpload(server, stranger, 5000));
    const trickling = await Promise.all(halves);
    const now = performance.now.bind(performance);
    const later = vi.spyOn(performance, "now").mockImplementation(() => now() + 25_000);
    onTestFinished(() => later.mockRestore());
    // Each half has now brought 35,000 bytes of its file and moved more recently than the paused
    // download, which makes it look the livelier of the two.
    for (const half of trickling) half.write("x".repeat(30_000));
    for (const stranger of strangers.slice(18)) await beginUpload(server, stranger, 5000);
    expect((await ada.ask("GET users")).status).toBe("ok");
    // Shows that somebody did have to make way. Without it the test would also pass if the limit
    // had never been reached.
    expect(trickling.some(({ closed }) => closed)).toBe(true);
    line.resume();
    await expect.poll(() => line.bytesRead).toBeGreaterThan(SIZE_OF_FILM);
  });

  test("keeps it from being cut for many who read nothing, once he has read some", async () => {
    const { ada, download, strangers } = await begin();
    const line = await download(ada);
    // Stops by itself after a quarter of the file, 4 MiB. Adding a listener doesn't wake a line
    // that was paused by hand, hence the `resume` that follows.
    line.on("data", function readSome() {
      if (line.bytesRead < SIZE_OF_FILM / 4) return;
      line.off("data", readSome).pause();
    });
    line.resume();
    await expect.poll(() => line.isPaused()).toBe(true);
    for (const stranger of strangers) await download(stranger);
    line.resume();
    await expect.poll(() => line.bytesRead).toBeGreaterThan(SIZE_OF_FILM);
  });

  test("keeps nobody out when many accounts read nothing", async () => {
    const { server, ada, download, strangers } = await begin();
    const upload = await beginUpload(server, ada, 5000);
    for (const stranger of strangers) {
      await download(stranger);
      // A little with each new download, so the upload is never long without progress. In the end
      // it has brought 30,000 bytes.
      upload.write("x".repeat(1000));
    }
    expect((await ada.ask("GET users")).status).toBe("ok");
    expect(upload.closed).toBe(false);
  });
});

test("a backup's object, which passes through, makes way for no more than a file of that size", async () => {
  const server = await serverWith({ limits: { requestKbByAddress: 1500 }, trustedProxies: [] });
  const [ada, eve] = [await signUpRaw(server, "Ada"), await signUpRaw(server, "Eve")];
  const session = server.store.backupObjects.openSession({ account: ada.number, udid: ada.udid });
  const headers = Object.entries(objectHeaders({ ...session, bucketName: "" })).map(
    ([name, value]) => `${name}: ${value}`,
  );
  // The declared 2,000,000 bytes are by themselves more than the limit of 1500 KB. Counted in
  // full, this request alone would use up the address's share.
  const backup = await send(
    server,
    `PUT /objects/backups/${ada.number}/a HTTP/1.1\r\nHost: a\r\n${headers.join("\r\n")}\r\nContent-Length: 2000000\r\n\r\n${"x".repeat(5000)}`,
  );
  for (let count = 0; count < 20; count++) await beginUpload(server, eve, 0);
  expect((await ada.ask("GET users")).status).toBe("ok");
  expect(backup.closed).toBe(false);
});

test("a network of many homes holds no more half bodies than its share", async () => {
  // None is cut for its age.
  vi.useFakeTimers({ toFake: ["setInterval", "clearInterval"] });
  onTestFinished(() => void vi.useRealTimers());
  const server = await serverWith({ limits: { requestKbByAddress: 2000 } });
  const beginning = HALVES["a body without its end"];
  let open = 40;
  for (let home = 0; home < 40; home++) {
    // The fourth group differs from home to home, as in 700 for home 7 and 3900 for home 39, while
    // the first three stay the same. The header is heeded because this server keeps its default
    // proxies.
    const from = `Host: a\r\nX-Forwarded-For: 2001:db8:1:${home}00::1\r\n`;
    const line = await send(server, beginning.replace("Host: a\r\n", from));
    line.once("close", () => {
      open -= 1;
    });
  }
  await expect.poll(() => open).toBeLessThan(5);
});

test("half bodies of many networks don't fill the memory, and keep nobody out", async () => {
  const server = await serverWith({ limits: { requestKbInAll: 8000 } });
  const lines: Socket[] = [];
  for (let network = 0; network < 40; network++) {
    const from = `Host: a\r\nX-Forwarded-For: 192.0.2.${network}\r\n`;
    lines.push(await send(server, HALVES["a body without its end"].replace("Host: a\r\n", from)));
  }
  const open = () => lines.filter(({ closed }) => !closed).length;
  await expect.poll(open).toBeLessThan(10);
  expect((await signUpRaw(server)).number).toBeTruthy();
  // The upper bound would also hold if every line were cut. Nine declared lengths make 8,100,000
  // bytes, about the limit, so seven to nine lines should be left.
  expect(open()).toBeGreaterThan(6);
});

test("of a body of unknown length counts what has come", async () => {
  const server = await serverWith({ limits: { requestKbByAddress: 1000 }, trustedProxies: [] });
  const head = HALVES["a body of unknown length"];
  // Both groups are started together. Chunk lengths are written in hex, 3e8 for 1000 and 61a80 for
  // 400,000, and no closing chunk follows, so the bodies stay open.
  const [small, large] = [1000, 400_000].map((length) =>
    Array.from({ length: 20 }, async () => {
      const line = await send(server, head);
      line.write(`${length.toString(16)}\r\n${"x".repeat(length)}\r\n`);
      return line;
    }),
  );
  const open = async (lines = small) =>
    (await Promise.all(lines ?? [])).filter(({ closed }) => !closed).length;
  expect((await fetch(`${server.url}/health`)).status).toBe(200);
  await expect.poll(() => open(large)).toBeLessThan(4);
});

test("bodies that arrive together aren't all read while everybody else waits", async () => {
  const server = await serverWith({});
  // Comes to 50,011 characters, a length by which the test later tells these bodies from whatever
  // else is parsed.
  const content = `{"udid":"${"1".repeat(SIZE)}"}`;
  const head = `${POST}Content-Type: application/json\r\nContent-Length: ${content.length}\r\n\r\n`;
  // Only the closing brace is held back, so that one byte on each line completes all 200 bodies at
  // nearly the same moment.
  const crowd = Array.from({ length: 200 }, () => send(server, head + content.slice(0, -1)));
  const lines = await Promise.all(crowd);
  // By then the server has read all that was sent before.
  expect((await fetch(`${server.url}/health`)).status).toBe(200);
  const parse = vi.spyOn(JSON, "parse");
  onTestFinished(() => parse.mockRestore());
  let answered = 0;
  let mostAtOnce = 0;
  for (const line of lines) {
    line.once("data", () => {
      answered += 1;
    });
    line.write("}");
  }
  // Each pass covers one turn of the event loop: the calls are cleared, a turn goes by, and the
  // bodies parsed in it are counted.
  while (answered < lines.length) {
    parse.mockClear();
    await nextRound();
    const read = parse.mock.calls.filter(([text]) => text.length === content.length);
    mostAtOnce = Math.max(mostAtOnce, read.length);
  }
  // Had the filter matched nothing, the upper bound below would hold without proving anything.
  expect(mostAtOnce).toBeGreaterThan(0);
  expect(mostAtOnce).toBeLessThan(20);
});

test.each([
  ["requestKbByAddress", "A network address is turned away by YARVO_LIMIT_REQUEST_KB_BY_ADDRESS"],
  ["requestKbInAll", "Everybody is turned away by YARVO_LIMIT_REQUEST_KB_IN_ALL"],
])("who meets %s is told so, and the log says it once", async (limit, line) => {
  const server = await serverWith({ limits: { [limit]: 10 } });
  // All three are sent before any is awaited, and still the log may hold a single line.
  const statuses = [1, 2, 3].map(async () => (await fetch(`${server.url}/health`)).status);
  expect(await Promise.all(statuses)).toEqual([503, 503, 503]);
  expect(server.logged).toEqual([`${line}, which is 10.`]);
});

test("a body in tiny chunks isn't taken in one go, however much of it has come", async () => {
  const server = await serverWith({});
  const chunks = 10_000;
  let inRound = 0;
  let mostInRound = 0;
  let all = 0;
  // Kept from before the spy, which has to pass each piece on to the real method.
  const push = IncomingMessage.prototype.push;
  const spy = vi.spyOn(IncomingMessage.prototype, "push").mockImplementation(function (
    this: IncomingMessage,
    ...given
  ) {
    // The first push of a round books the reset, which runs once the event loop gets to its
    // immediates. Until then all pushes, on whichever connection, add up.
    if (inRound === 0) setImmediate(() => (inRound = 0));
    inRound += 1;
    all += 1;
    mostInRound = Math.max(mostInRound, inRound);
    return push.apply(this, given);
  });
  onTestFinished(() => spy.mockRestore());
  // Takes out the first chunk and leaves the finished head, to which 10,000 chunks of one byte are
  // added.
  const head = HALVES["a body of unknown length"].replace("1\r\n{\r\n", "");
  const crowd = Array.from({ length: 5 }, () => send(server, head + "1\r\nx\r\n".repeat(chunks)));
  await Promise.all(crowd);
  await expect.poll(() => all).toBeGreaterThanOrEqual(5 * chunks);
  // Even a single body's chunks may not all be pushed in one round, let alone those of all five.
  expect(mostInRound).toBeLessThan(chunks);
});

test("a head has to come within seconds", async () => {
  const server = await serverWith({});
  const lines = await Promise.all(["", HALVES["half a head"]].map((half) => send(server, half)));
  // This waits in real time. A head has 15 seconds and the check comes every 5, so a line should
  // be gone after about 20, and 25 leave some room.
  await Promise.all(
    lines.map((line) => once(line, "close", { signal: AbortSignal.timeout(25_000) })),
  );
});

test("a body that stops is cut, and a slow but steady upload arrives", async () => {
  vi.useFakeTimers({ toFake: ["setInterval", "clearInterval"] });
  onTestFinished(() => void vi.useRealTimers());
  const server = await serverWith({});
  const { token } = await signUpRaw(server);
  // `Response` encodes the form and picks the boundary, so the body and the Content-Type must come
  // from the same one.
  const form = new Response(formWith(new Uint8Array(SIZE)));
  const body = Buffer.from(await form.arrayBuffer());
  const head = `POST /v9/api/aws/uploadfilesv2 HTTP/1.1\r\nHost: a\r\nConnection: close\r\nAuthorization: Bearer ${token}\r\nContent-Type: ${form.headers.get("Content-Type")}\r\nContent-Length: ${body.length}\r\n\r\n`;
  const [stopped, slow] = [await send(server, head), await send(server, head)];
  let answer = "";
  slow.on("data", (text) => {
    answer += text;
  });
  const folder = join(server.dataFolder, "files");
  async function largest(): Promise<number> {
    const files = (await readdir(folder)).map((name) => stat(join(folder, name)));
    // The 0 is the answer for an empty folder, where `Math.max` would give minus infinity.
    return Math.max(0, ...(await Promise.all(files)).map(({ size }) => size));
  }
  // Slightly more than the 4096 bytes that `hurry` in bodies.ts asks for in 30 seconds.
  const step = 5000;
  stopped.write(body.subarray(0, step));
  await expect.poll(largest).toBeGreaterThan(0);
  for (let sent = 0; sent < SIZE; sent += step) {
    slow.write(body.subarray(sent, sent + step));
    // The bytes have to be on the disk before the clock moves, or the look at the line could come
    // too early and find too little.
    await expect.poll(largest).toBeGreaterThan(sent);
    // The first stretch still finds the 5000 bytes of the stopped line, a later one finds nothing
    // new and cuts it. The slow line brings its 5000 in each of the ten stretches.
    vi.advanceTimersByTime(30_000);
  }
  // The form's own lines make the body longer than the file, and this is what remains of it.
  slow.write(body.subarray(SIZE));
  await expect.poll(() => answer).toContain('"status":"ok"');
  expect(stopped.closed).toBe(true);
});

test("uploads whose senders leave at once keep no file open, which would keep the server from stopping", async () => {
  const server = await serverWith({});
  const ada = await signUpRaw(server, "Ada");
  const head = `POST /v9/api/aws/uploadfilesv2 HTTP/1.1\r\nHost: a\r\nAuthorization: Bearer ${ada.token}\r\n`;
  const type =
    "Content-Type: multipart/form-data; boundary=b\r\nContent-Length: 900\r\n\r\n--b\r\n";
  for (let times = 0; times < 100; times++) {
    const line = await send(server, head + type);
    // One turn lets the server begin with some of the uploads before the line is reset, so that
    // senders leave at different stages.
    await nextRound();
    line.resetAndDestroy();
  }
  await expect.poll(() => readdir(join(server.dataFolder, "files"))).toEqual([]);
});

test("of a body that is answered before its end, nothing stays once its line has closed", async () => {
  vi.useFakeTimers({ toFake: ["setInterval", "clearInterval"] });
  onTestFinished(() => void vi.useRealTimers());
  const server = await serverWith({});
  // Taken after the start, so that intervals of the server itself don't count.
  const before = vi.getTimerCount();
  const line = await send(server, HALVES["half of what nobody asked for"]);
  await once(line, "data");
  // The answer has been given but the body hasn't ended, so the one interval that watches it is
  // still running.
  expect(vi.getTimerCount()).toBe(before + 1);
  line.destroy();
  function watchedLater(): number {
    // The watch may end only at its next look, and the server may learn of the closed line a
    // little later, so each poll moves the clock by another stretch.
    vi.advanceTimersByTime(30_000);
    return vi.getTimerCount();
  }
  await expect.poll(watchedLater).toBe(before);
});
