/*
 * Lets several phones write to each other through a server whose folder and database the tests
 * read and alter directly. A test usually starts with setUp, sends random files from Ada, spoils
 * the line, disk, clock, server or a single method, and then compares digests of what arrives with
 * digests of what was sent. Sending has two stages: the message is stored first, and a promise
 * called `sent` later tells whether it went out. Spies are put on a phone's own objects or on
 * globals, and those on globals have to be undone at the end of a test. Much happens by itself in
 * the background, so results are polled for instead of being read once.
 */
import { createHash, randomBytes } from "node:crypto";
import { readdir, readFile, writeFile } from "node:fs/promises";
import { join } from "node:path";
import type { AwaitedFile } from "@server/store/fileClaims";
import { makeCurrent, register } from "@testing/phones/accounts";
import {
  chatOf,
  eventually,
  load,
  rowsOf,
  say,
  sendByHand,
  textsOf,
} from "@testing/phones/chatting";
import {
  befriend,
  type Messenger,
  noteDevices,
  openFriends,
  openMessenger,
  openServer,
  storeFriend,
} from "@testing/phones/messenger";
import { startStopwatch } from "@testing/stopwatch";
import { expect, onTestFinished, test, vi } from "vitest";
import { TransferError } from "@/device/transfer/types";
import { EMsgTypes, EScoketEvents } from "@/wire/enums";
import { ExpectedError } from "@/wire/expected";
import { type MessageRecord, mediaPathsOf, visualContentOf } from "@/wire/records/message";
import type { MediaToSend } from "./send";

const KB = 1024;
const DAY_MS = 24 * 60 * 60 * 1000;
/**
 * The rows of pictures and documents hold paths relative to /documents, with this folder's name in
 * front. Listing and removing files needs the whole path.
 */
const MEDIA_FOLDER = "/documents/Yarvo";

/**
 * Spreads the exports of many modules into one flat object, which becomes part of a phone. If two
 * modules exported the same name, the later one in this list would win. The imports run when the
 * function is called, so the code that opens a phone decides when they are loaded.
 */
const loadMedia = async () => ({
  ...(await load()),
  ...(await import("@/api/errors")),
  ...(await import("@/core/alerts")),
  ...(await import("@/core/appLock")),
  ...(await import("@/core/media/failedHere")),
  ...(await import("@/core/media/progress")),
  ...(await import("@/device/errors")),
  ...(await import("@/services/session")).sessionOperations,
  ...(await import("../engines")),
  ...(await import("../send/erase")),
  ...(await import(".")),
  ...(await import("../files/failures")),
  ...(await import("../files/localFiles")),
  ...(await import("./send")),
});

/**
 * The type follows from loadMedia: a module that is added there brings its exports to the phones
 * in these tests without a further declaration.
 */
type Phone = Messenger<Awaited<ReturnType<typeof loadMedia>>>;

const digestOf = (bytes: Uint8Array) => createHash("sha256").update(bytes).digest("hex");

/**
 * The text sent here is the first row of the chat between Ada and Ben. Counts of rows below
 * include it: after one picture, Ben has 2 rows.
 */
async function setUp(settings?: Parameters<typeof openServer>[0]) {
  const server = await openServer(settings);
  const { ada, ben } = await openFriends(server, { load: loadMedia });
  await say(ada, ben, "hello");
  const folder = join(server.dataFolder, "files");
  // Reads the folder anew at each call and gives whole paths. Uploads that are still under way are
  // listed too, with the ending .part.
  const onServer = async () => (await readdir(folder)).map((name) => join(folder, name));

  /** Ada sends Ben files of these sizes. */
  async function send(type: MediaToSend["type"], sizes: number[], more?: Partial<MediaToSend>) {
    // Random bytes differ from file to file, so a digest tells whether the right file came out,
    // and a stretch of them can be searched for in what the server holds. A size of 0 gives an
    // empty file.
    const files = sizes.map((size) => new Uint8Array(randomBytes(size)));
    const paths = await Promise.all(files.map((file) => pick(ada, file)));
    // `more` comes last, so it can replace the chat as well as add fields. The test of a note to
    // oneself relies on that.
    const stored = await ada.sendMedia({ chatId: chatOf(ada, ben), type, paths, ...more });
    // `sent` stays a promise within the returned object, so awaiting send() doesn't wait for the
    // upload. That leaves a test time to cut a line or erase the message in between.
    return { ...stored, files, digests: files.map(digestOf) };
  }
  return { server, ada, ben, send, onServer };
}

/**
 * Puts the bytes where a picker would leave them, under a fresh name, so two picks of the same
 * bytes don't overwrite each other.
 */
async function pick(phone: Phone, file: Uint8Array<ArrayBuffer>): Promise<string> {
  const path = `/cache/${crypto.randomUUID()}`;
  await phone.device.files.write(path, file);
  return path;
}

/**
 * Takes the record of either side: the message that Ada's phone returned finds Ben's row too.
 * Until the message has arrived the result is empty, which arrivalOn relies on.
 */
const rowOn = (phone: Phone, message: MessageRecord) =>
  phone.dbService.getMessagebyCreated(message);

/**
 * Polls until the row is there and resolves to it. The limit is raised because Vitest gives up
 * after one second by default, too short for an upload that has to be repeated first.
 */
const arrivalOn = (phone: Phone, message: MessageRecord) =>
  vi.waitUntil(() => rowOn(phone, message), { timeout: 30_000 });

/**
 * Counts sealed files along with readable ones. While one document goes up there are therefore 2
 * files, and 1 once its sealed copy has been removed.
 */
async function filesOn(phone: Phone): Promise<string[]> {
  const entries = await phone.device.files.list(MEDIA_FOLDER);
  return entries.filter(({ isDirectory }) => !isDirectory).map(({ name }) => name);
}

/** What the message's files hold, once it has arrived and been downloaded. */
async function digestsOn(phone: Phone, message: MessageRecord): Promise<string[]> {
  const row = await phone.downloadMedia(await arrivalOn(phone, message));
  // A download can also end with a file that is fetched but not yet opened. Only "ready" means
  // that the paths on the row lead to readable files.
  expect(phone.mediaStateOf(row)).toBe("ready");
  const read = async (path: string) =>
    (await phone.device.files.read(`/documents/${path}`)).bytes();
  // Promise.all keeps the order of the paths, so the digests of an album also prove that its
  // pictures haven't changed places.
  return Promise.all(mediaPathsOf(row).map(async (path) => digestOf(await read(path))));
}

const alertsOn = (phone: Phone) => phone.alertRequests.get().map(({ message }) => message);

test("a picture, an album and a document reach a friend who was away, and then leave the server", async () => {
  const { ada, ben, send, onServer } = await setUp();
  // Making friends and sending a text must not have loaded the media engine. The check has to come
  // before the first send, which needs it.
  expect(ada.mediaEngine.ifLoaded()).toBeUndefined();
  // With Ben away the files have to stay on the server, where the test can look into them. Online,
  // he could fetch them and they would be gone too soon.
  await ben.goOffline();
  const imageMetaData = { fileName: "plan.pdf", fileType: "pdf" };
  const named = { fileName: "Cleo at home.jpg" };
  const picture = await send(EMsgTypes.image, [300 * KB], { text: "look", imageMetaData: named });
  // The sizes cover the edges of sealing in pieces of 256 KB: 300 KB and 600 KB end in a partial
  // piece, the 512 KB of the document are exactly two, and the album has an empty picture in its
  // middle.
  const album = await send(EMsgTypes.multiImages, [KB, 0, 600 * KB]);
  const document = await send(EMsgTypes.file, [512 * KB], { imageMetaData });
  const all = [picture, album, document];
  // `sent` is true although Ben is still offline: it tells that the message has left Ada's phone,
  // not that he has it.
  expect(await Promise.all(all.map(({ sent }) => sent))).toEqual([true, true, true]);

  const held = Buffer.concat(await Promise.all((await onServer()).map((path) => readFile(path))));
  // Takes 32 random bytes out of the first file of each message. If one of these stretches turned
  // up in what the server holds, the content would lie there unsealed.
  const samples = all.map(({ files }) => Buffer.from(files[0]?.slice(100, 132) ?? []));
  // Five files were sent in three messages, and three lie here: the pictures of an album travel as
  // one file.
  expect(await onServer()).toHaveLength(3);
  expect(samples.filter((sample) => held.includes(sample))).toEqual([]);

  await ben.goOnline();
  for (const { message, digests } of all) expect(await digestsOn(ben, message)).toEqual(digests);
  const rows = await rowsOf(ben, ada);
  // The greeting from setUp and the three media messages.
  expect(rows).toHaveLength(4);
  const shown = await rowOn(ben, picture.message);
  expect(visualContentOf(shown?.content).text).toBe("look");
  expect(shown?.imageMetaData.fileName, "the name of a document alone").toBeUndefined();
  expect((await rowOn(ben, document.message))?.content).toMatch(/^Yarvo\/[\w-]+\.pdf$/);
  // One picture, three of the album and one document make 5. Sealed files would raise the number,
  // so this also waits until both phones have cleared them away.
  for (const phone of [ada, ben]) await eventually(() => filesOn(phone)).toHaveLength(5);
  await eventually(onServer).toEqual([]);

  const route = { account: ada.userNumber, chatId: chatOf(ada, ben) };
  await ada.eraseForEveryone(
    route,
    all.map(({ message }) => message.created),
  );
  await eventually(() => filesOn(ben)).toEqual([]);
});

test("a picture waits with a key that opens it alone, also once its chat has another", async () => {
  const { ada, ben, send } = await setUp();
  const { message, digests, sent } = await send(EMsgTypes.image, [KB]);
  await sent;
  const friend = await ben.dbService.getFriendByNumber(ada.userNumber);
  // The chat's key has to be there first, otherwise not finding it in the row would prove nothing.
  expect(friend?.secretKey).toMatch(/^[0-9a-f]{64}$/);
  expect(JSON.stringify(await arrivalOn(ben, message))).not.toContain(friend?.secretKey);

  // Again 64 hexadecimal digits, so the new key has the right form and differs from the old one.
  // The picture was sent before the change and must open with the key in its own row.
  const change = { userNumber: ada.userNumber, secretKey: "ab".repeat(32) };
  await ben.dbService.updateFriend(change, null, { account: ben.userNumber });
  expect(await digestsOn(ben, message)).toEqual(digests);
});

test("a chat goes on while the files of what was erased are still going", async () => {
  const { ada, ben, send } = await setUp();
  const { message } = await send(EMsgTypes.image, [KB]);
  // Ben needs the file on his phone before the erasure, or there would be nothing to wipe.
  await digestsOn(ben, message);
  // This wipe doesn't end at all. If handling an erasure waited for it, the text that follows
  // would not be shown.
  vi.spyOn(ben.device.files, "removeFiles").mockReturnValue(new Promise(() => {}));
  const route = { account: ada.userNumber, chatId: chatOf(ada, ben) };
  await ada.eraseForEveryone(route, [message.created]);
  await say(ada, ben, "That one was blurred");
  await eventually(() => textsOf(ben, ada)).toContain("That one was blurred");
});

test("finishing an earlier run's wipes spares a file that is just coming in", async () => {
  const { ben, send } = await setUp();
  const { message, digests } = await send(EMsgTypes.image, [KB]);
  const { transfers } = ben.device;
  // The real method is taken before the spy replaces it, or the mock would call itself.
  const download = transfers.downloadFile;
  vi.spyOn(transfers, "downloadFile").mockImplementation(async (job, following) => {
    await download(job, following);
    // At this moment the file lies on the disk, but its row doesn't know of it yet, as
    // downloadFile hasn't returned. A clean-up that went by the rows alone would take the file for
    // a leftover and delete it.
    await ben.getPendingMediaUpdatesAndProcessThem();
  });
  expect(await digestsOn(ben, message)).toEqual(digests);
});

test("the server keeps a file for each device, until it is fetched, erased or its time is up", async () => {
  const { server, ada, ben, send, onServer } = await setUp();
  const tablet = await ada.openSecondDevice();
  await storeFriend(tablet, ben);
  const fetched = await send(EMsgTypes.voice, [KB]);
  expect(await digestsOn(ben, fetched.message)).toEqual(fetched.digests);
  await say(ben, ada, "got it");
  // Ben has fetched the file already, so this succeeds only if the server has kept it for the
  // tablet. Once both have it, the folder becomes empty.
  expect(await digestsOn(tablet, fetched.message)).toEqual(fetched.digests);
  await eventually(onServer).toEqual([]);

  const erased = await send(EMsgTypes.voice, [KB]);
  await erased.sent;
  const route = { account: ada.userNumber, chatId: chatOf(ada, ben) };
  await ada.eraseForEveryone(route, [erased.message.created]);
  await eventually(onServer).toEqual([]);

  const late = await send(EMsgTypes.voice, [KB]);
  const row = await arrivalOn(ben, late.message);
  // A row that waits holds an address and a key with a # between them, and the server is given the
  // part before it. Ada's wish to delete must not take the file from Ben, who hasn't fetched it:
  // it is still there 29 days on.
  await ada.apiService.deleteS3Files([row.content.split("#")[0] ?? ""]);
  // Makes the files older instead of moving the clock. With a limit of 30 days, an age of 29
  // leaves the file in place and one of 31 removes it.
  const sweepAfter = (days: number) => {
    server.store.db.run("UPDATE files SET createdAt = ?", Date.now() - days * DAY_MS);
    return server.store.files.removeExpired(30 * DAY_MS);
  };
  await sweepAfter(29);
  expect(await onServer()).toHaveLength(1);
  await sweepAfter(31);
  await expect(ben.downloadMedia(row)).rejects.toMatchObject({ reason: "gone" });
  // The row itself must remember the outcome, so that the chat shows it without asking the server
  // again.
  expect(ben.mediaStateOf(await arrivalOn(ben, row))).toBe("gone");
});

test("whoever hasn't fetched a file hears that its time is up, also when he comes back", async () => {
  const { server, ben, send } = await setUp();
  const expire = async () => {
    // A creation time of 0 lies decades back, far beyond the 30 days, whatever the clock says.
    server.store.db.run("UPDATE files SET createdAt = 0");
    // The store only reports who was still waiting for the removed files. Passing that on as an
    // event is what lets the server tell their devices.
    const tell = (awaited: AwaitedFile[]) => server.events.emit("filesExpired", awaited);
    await server.store.files.removeExpired(30 * DAY_MS, tell);
  };
  // Returns a function, because `eventually` has to read the state again at each try.
  const stateOf = (key: MessageRecord) => async () => ben.mediaStateOf(await arrivalOn(ben, key));
  const first = await send(EMsgTypes.voice, [KB]);
  const fetched = await send(EMsgTypes.voice, [KB]);
  for (const { sent } of [first, fetched]) await sent;
  await arrivalOn(ben, first.message);
  // onDownload fetches the file without opening it. Later the digest must come from this sealed
  // copy.
  await ben.onDownload(await arrivalOn(ben, fetched.message));
  await expire();
  await eventually(stateOf(first.message)).toBe("gone");
  // The file lies on this phone, still encrypted.
  expect(await digestsOn(ben, fetched.message)).toEqual(fetched.digests);

  // Now the time runs out while Ben isn't there to be told, so he has to learn of it when he
  // connects again.
  await ben.goOffline();
  const second = await send(EMsgTypes.voice, [KB]);
  await second.sent;
  await expire();
  await ben.goOnline();
  await eventually(stateOf(second.message)).toBe("gone");
});

test("a note goes up only for the account's other devices", async () => {
  const { ada, send, onServer } = await setUp();
  const chatId = chatOf(ada, ada);
  const alone = await send(EMsgTypes.image, [KB], { chatId });
  // With no other device there is nobody to fetch the file. The note counts as sent, although
  // nothing went up.
  expect(await alone.sent).toBe(true);
  expect(await onServer()).toEqual([]);

  const tablet = await ada.openSecondDevice();
  await storeFriend(tablet, ada);
  await noteDevices(ada, tablet);
  await ada.goOffline();
  const shared = await send(EMsgTypes.image, [KB], { chatId });
  expect(await shared.sent).toBe(false);
  await ada.goOnline();
  expect(await digestsOn(tablet, shared.message)).toEqual(shared.digests);
  // One row shows that the try without a line and the later one didn't make two messages of it.
  expect(await rowsOf(tablet, ada)).toHaveLength(1);
});

test("a phone whose clock was set back loses none of what it writes between restarts without a line", async () => {
  const { ada, ben } = await setUp();
  const chatId = chatOf(ada, ben);
  // Kept from the time before the first restart and written back in both runs, so neither of them
  // can build on a newer time that the app has stored.
  const noted = ada.device.settings.getSetting("lastServerTime");
  await ada.goOffline();
  let phone = ada;
  for (const run of ["first", "second"]) {
    phone = await phone.restart();
    // Both runs begin with the same shift of a day. Messages stamped by such a clock could land
    // before "hello", or on a time that the first run has used.
    phone.globalState.timeOffsetInMiliSeconds = -DAY_MS;
    // As if the app had been killed before its clock was stored.
    phone.device.settings.setSetting("lastServerTime", noted);
    const paths = [await pick(phone, new Uint8Array(KB))];
    await phone.sendMedia({ chatId, type: EMsgTypes.image, paths, text: `${run} photo` });
    await phone.sendText({ to: ben.userNumber, text: `${run} text` });
  }
  // The order of the words is checked, not just their number: a message with too early a stamp
  // would stand in the wrong place, and one with a stamp already in use could replace another.
  const rows = await rowsOf(phone, ben);
  const words = rows.map(({ type, content }) =>
    type === EMsgTypes.image ? visualContentOf(content).text : content,
  );
  expect(words).toEqual(["hello", "first photo", "first text", "second photo", "second text"]);
});

test("a changed, cut or swapped file fails to open, and nothing readable is left of it", async () => {
  const { ben, send, onServer } = await setUp();
  // A sealed piece is 16 bytes longer than its 256 KB of content, which makes 262,160 bytes. The
  // 600 KB sent below fill two such pieces and part of a third.
  const chunk = 256 * KB + 16;
  // Holds the sound sealed file of the round before. The fourth change returns it, so it gets the
  // third round's file, and the order of the rounds matters.
  let other = Buffer.alloc(0);
  // In order: eight bytes near the end are replaced at the same length; the file is cut after two
  // whole pieces, so what is left is intact piece by piece; the first two pieces change places,
  // the third being clipped at the file's end; another message's sound file is put in; and the
  // file is emptied. The second and third can be noticed only if the opening also checks the place
  // of a piece and where the file ends.
  const tamperings: ((held: Buffer) => Buffer)[] = [
    (held) => Buffer.concat([held.subarray(0, -40), randomBytes(8), held.subarray(-32)]),
    (held) => held.subarray(0, 2 * chunk),
    (held) => Buffer.concat([1, 0, 2].map((at) => held.subarray(at * chunk, (at + 1) * chunk))),
    () => other,
    () => Buffer.alloc(0),
  ];
  for (const tamper of tamperings) {
    const before = await onServer();
    const { message } = await send(EMsgTypes.image, [600 * KB]);
    const row = await arrivalOn(ben, message);
    // Files of earlier rounds may still lie on the server, so the new one is found as the path
    // that wasn't there before.
    const [path = ""] = (await onServer()).filter((held) => !before.includes(held));
    const sound = await readFile(path);
    await writeFile(path, tamper(sound));
    other = sound;
    await expect(ben.downloadMedia(row)).rejects.toMatchObject({ reason: "unreadable" });
  }
  // Sealed files may remain. What counts is that no piece opened before the failure is left in
  // readable form.
  expect((await filesOn(ben)).filter((name) => !name.endsWith(".sealed"))).toEqual([]);
});

test("a sender's address reaches no other host, and his file's ending no other folder", async () => {
  const { ada, ben, send } = await setUp();
  const asked = vi.spyOn(globalThis, "fetch");
  // The spy sits on a global that outlives this test, so it has to go even if an expectation
  // fails.
  onTestFinished(() => asked.mockRestore());
  const addresses = ["http://127.0.0.1:9/", `http://127.0.0.1:9/files/ab#${"0".repeat(64)}`];
  for (const address of addresses)
    await sendByHand(ada, ben, { type: EMsgTypes.file, sealed: address });
  await eventually(() => rowsOf(ben, ada)).toHaveLength(3);
  // Leaves out the greeting, whose row has no file.
  for (const row of (await rowsOf(ben, ada)).slice(1)) {
    await expect(ben.downloadMedia(row)).rejects.toMatchObject({ reason: "gone" });
  }
  // The rejection alone could also come from a host that was asked and didn't answer. Only the
  // list of requests shows that none went there.
  expect(asked.mock.calls.filter(([url]) => String(url).includes(":9/"))).toEqual([]);

  const imageMetaData = { fileType: "/../stickers/x.html" };
  const { message, digests } = await send(EMsgTypes.file, [KB], { imageMetaData });
  expect(await digestsOn(ben, message)).toEqual(digests);
  // The ending that the sender named is replaced by .bin as a whole, and the file lies directly in
  // the media folder with its content unharmed.
  await eventually(() => filesOn(ben)).toEqual([expect.stringMatching(/^[\w-]+\.bin$/)]);
});

test("a picture that is too large for a chat is kept smaller, or not at all", async () => {
  const { ben, send } = await setUp();
  const { message } = await send(EMsgTypes.image, [KB]);
  const row = await arrivalOn(ben, message);
  const { pictures } = ben.device;
  // The file holds random bytes and isn't a picture, so both its size and the result of scaling
  // are made up. The first scaling fails, the second works.
  vi.spyOn(pictures, "measure").mockResolvedValue({ width: 9000, height: 12_000 });
  const scale = vi
    .spyOn(pictures, "scale")
    .mockRejectedValueOnce(new ben.UnreadableMediaError("-"));
  await expect(ben.downloadMedia(row)).rejects.toMatchObject({ reason: "unreadable" });
  // The sealed file stays after the failure, and the picture at its full size must not be left
  // beside it.
  expect(await filesOn(ben)).toEqual([expect.stringMatching(/\.sealed$/)]);

  scale.mockResolvedValueOnce({ file: new Blob(["small"]), width: 4096, height: 4096 });
  const opened = await ben.downloadMedia(row);
  const kept = await ben.device.files.read(`/documents/${mediaPathsOf(opened)[0]}`);
  // What is kept must be the result of scaling, not the original with its 9000 by 12,000 pixels.
  expect(await kept.text()).toBe("small");
});

test("of many files few go up at once, and an erased one holds up none", async () => {
  const { ada, ben, send } = await setUp();
  const upload = ada.apiService.uploadMediaFile;
  let [going, most] = [0, 0];
  vi.spyOn(ada.apiService, "uploadMediaFile").mockImplementation(async (...file) => {
    // Counts itself before comparing, so `most` is the highest number under way at the same time.
    // The count goes down in `finally`, so an upload that fails or is ended doesn't stay in it.
    most = Math.max(most, ++going);
    return upload(...file).finally(() => going--);
  });
  ada.line.slowTo(400 * KB);
  const files = await Promise.all(Array.from({ length: 8 }, () => send(EMsgTypes.file, [90 * KB])));
  // Promise.all keeps the order of the calls, so after reversing, the first is the message that
  // was sent last, with seven before it.
  const [erased, ...others] = files.toReversed();
  const route = { account: ada.userNumber, chatId: chatOf(ada, ben) };
  await ada.eraseForEveryone(route, [erased?.message.created ?? ""]);
  expect(await Promise.all(others.map(({ sent }) => sent))).toEqual(others.map(() => true));
  // Exactly 3: more would mean that nothing limits them, fewer that they don't go side by side
  // although the line is slow.
  expect(most).toBe(3);
});

/** No probe is answered in time, until the result is called. */
function loseProbes(): () => void {
  // The real fetch is kept so that other requests pass. The stub is global and so covers the
  // phones opened in this test alike. It fails at once with the error of a timeout, which spares
  // the test the waiting.
  const ask = globalThis.fetch;
  const asked = vi
    .spyOn(globalThis, "fetch")
    .mockImplementation((url, request) =>
      String(url).includes("?probe=")
        ? Promise.reject(new DOMException("Too late", "TimeoutError"))
        : ask(url, request),
    );
  return () => asked.mockRestore();
}

test("a line that is slow with uploads isn't taken for a dead one", async () => {
  const { ada, send } = await setUp();
  const upload = ada.apiService.uploadMediaFile;
  onTestFinished(() => void vi.useRealTimers());
  // Does nothing until the mock has run, so that calling it at the end is harmless if no upload
  // was ever begun.
  let mend = () => {};
  vi.spyOn(ada.apiService, "uploadMediaFile").mockImplementationOnce(async (...file) => {
    mend = loseProbes();
    // Only Date is faked. The clock jumps by 11 seconds while timers and the network go on as
    // usual, so older signs of life from the line look out of date.
    vi.useFakeTimers({ toFake: ["Date"], now: Date.now() + 11_000 });
    file[2].onProgress?.(0.5);
    // A second file is sent from within the first one's upload. Probes fail now, so the progress
    // reported just before is what shows that the line is alive. The mock holds for one call, so
    // this upload is a real one.
    expect(await (await send(EMsgTypes.file, [KB])).sent).toBe(true);
    return upload(...file);
  });
  const { sent } = await send(EMsgTypes.file, [KB]);
  expect(await sent.finally(() => mend())).toBe(true);
});

test("an upload that the server has lost goes up again, and the message goes once", async () => {
  const { ada, ben, send } = await setUp();
  // The server seems to accept the file and names an address for it, but holds nothing there.
  const lost = { status: "ok", data: `${ada.globalState.apiUrls.fileUploader}/files/abc` } as const;
  const uploads = vi
    .spyOn(ada.apiService, "uploadMediaFile")
    .mockResolvedValueOnce(lost)
    .mockResolvedValueOnce(lost);
  const { message, sent, digests } = await send(EMsgTypes.file, [KB]);
  // Two uploads are lost and the third is real, which makes 3 calls.
  expect([await sent, uploads.mock.calls.length]).toEqual([true, 3]);
  expect(await digestsOn(ben, message)).toEqual(digests);

  // mockClear sets the count back to 0. From here on each upload is lost, and the phone gives up
  // after the third.
  uploads.mockClear().mockResolvedValue(lost);
  const hopeless = await send(EMsgTypes.file, [KB]);
  expect([await hopeless.sent, uploads.mock.calls.length]).toEqual([false, 3]);
  expect(await rowOn(ada, hopeless.message)).toMatchObject({ isMediaUploadingFailed: true });
  expect(ada.hasFailedHere(hopeless.message)).toBe(true);
  // The greeting and the first file. No message may reach Ben for a file that the server doesn't
  // have.
  expect(await rowsOf(ben, ada)).toHaveLength(2);
});

test.each([
  ["the server doesn't answer in time", loseProbes],
  [
    "the upload breaks off",
    ({ apiService, ApiError }: Phone) => {
      // An error of the network kind may pass, so it leads to another try later. A refusal such as
      // status 413, further below, doesn't.
      const failure = new ApiError("network", "The server was restarted");
      const uploads = vi.spyOn(apiService, "uploadMediaFile").mockRejectedValue(failure);
      return () => uploads.mockRestore();
    },
  ],
])("a picture goes by itself, and once, although %s", async (_, spoil) => {
  const { ada, ben, send } = await setUp();
  const mend = spoil(ada);
  // Called here and again below. Restoring twice is harmless, and this way a failing expectation
  // doesn't leave the spy behind.
  onTestFinished(mend);
  const { message, sent, digests } = await send(EMsgTypes.image, [KB]);
  expect(await sent).toBe(false);
  mend();
  expect(await rowOn(ada, message)).toMatchObject({ isMediaUploadingFailed: true });
  // Nothing in the test asks for a retry, so an arrival proves that the phone has tried again by
  // itself.
  expect(await digestsOn(ben, message)).toEqual(digests);
  await eventually(() => rowOn(ada, message)).toMatchObject({
    isMsgSent: true,
    isMediaUploadingFailed: false,
  });
  expect(await rowsOf(ben, ada)).toHaveLength(2);
});

test("a picture goes after a connection, although the text before it has to be sent twice", async () => {
  const { ada, ben, send } = await setUp();
  await ada.goOffline();
  await ada.sendText({ to: ben.userNumber, text: "before" });
  const { message, sent, digests } = await send(EMsgTypes.image, [KB]);
  expect(await sent).toBe(false);
  const ask = ada.socketService.askServer;
  const asked = vi.spyOn(ada.socketService, "askServer").mockImplementation((event, ...rest) => {
    // Other events go through. The first chatConfig fails and puts the real method back as it
    // does, so there is exactly one failure.
    if (event !== EScoketEvents.chatConfig) return ask(event, ...rest);
    asked.mockImplementation(ask);
    return Promise.reject(new ExpectedError("No answer"));
  });
  await ada.goOnline();
  expect(await digestsOn(ben, message)).toEqual(digests);
  // The text comes before the picture and is there once, although its first try had failed. A
  // picture that didn't wait for it would stand in second place.
  expect((await rowsOf(ben, ada)).map(({ type }) => type)).toEqual(["text", "text", "image"]);
});

test("a picture goes up again when its phone slept between the upload and the message", async () => {
  const { server, ada, ben, send } = await setUp();
  const ask = ada.socketService.askServer;
  // Lets the upload succeed and the first step towards the message fail, so the file is on the
  // server while nobody has been told of it.
  const asked = vi.spyOn(ada.socketService, "askServer").mockImplementation((event, ...rest) => {
    if (event !== EScoketEvents.chatConfig) return ask(event, ...rest);
    asked.mockImplementation(ask);
    return Promise.reject(new ExpectedError("No answer"));
  });
  const { message, sent, digests } = await send(EMsgTypes.image, [KB]);
  expect(await sent).toBe(false);
  const wokenAt = Date.now() + 4 * DAY_MS;
  // Date.now stands still, four days ahead. It is a global, so the change isn't confined to one
  // phone, and it has to be undone after the test.
  const clock = vi.spyOn(Date, "now").mockReturnValue(wokenAt);
  onTestFinished(() => clock.mockRestore());
  await server.store.files.removeExpired(30 * DAY_MS);
  // The connection never broke, so no new one sets off the retry. The test starts it by hand.
  await ada.messagesService.checkPendingInSentStateMessageAndStartSendingThem();
  expect(await digestsOn(ben, message)).toEqual(digests);
});

test("a picture whose file has gone says so, and waits for its author", async () => {
  const { ada, send } = await setUp();
  await ada.goOffline();
  const { message, sent } = await send(EMsgTypes.image, [KB]);
  expect(await sent).toBe(false);
  for (const name of await filesOn(ada)) await ada.device.files.remove(`${MEDIA_FOLDER}/${name}`);
  await ada.goOnline();
  expect(await ada.retryUpload(message)).toBe(false);
  // The new connection and the retry by hand may both come upon the missing file, but it is said
  // once.
  await eventually(() => alertsOn(ada)).toEqual(["This file is no longer on your phone."]);

  // The empty app of a decoy PIN knows of no picture.
  ada.alertService.dismissAll();
  ada.setConcealing(true);
  expect(await ada.retryUpload(message)).toBe(false);
  // Serves as a marker: once it shows up alone, it is clear that the retry hasn't raised an alert
  // of its own. An empty list could just mean that none had come yet.
  ada.alertService.show("later");
  await eventually(() => alertsOn(ada)).toEqual(["later"]);
  expect(await rowOn(ada, message)).toMatchObject({ isMediaUploadingFailed: true });
});

test("a document that was changed after it was picked isn't sent, and that is said", async () => {
  const { ada, ben } = await setUp();
  const before = await rowsOf(ada, ben);
  const { write } = ada.device.files;
  ada.device.files.write = async (path, content) => {
    // A browser gives this error when a picked file has changed on the disk since. It strikes only
    // while the document is being written, after sendMedia has begun its work.
    if (path.endsWith(".pdf")) throw new DOMException("It has changed", "NotReadableError");
    return write(path, content);
  };
  const imageMetaData = { fileName: "plan.pdf", fileType: "pdf" };
  const document = { type: EMsgTypes.file, paths: [new Blob(["%PDF"])], imageMetaData } as const;
  const sending = ada.sendMedia({ chatId: chatOf(ada, ben), ...document });
  expect(await sending.catch(ada.explainTransfer)).toMatch(/no longer on your phone/);
  // The message must not stay behind in the chat without a file.
  expect(await rowsOf(ada, ben)).toEqual(before);
});

test("a document that is just being overwritten isn't passed on", async () => {
  const { ada, ben, send } = await setUp();
  const { message } = await send(EMsgTypes.file, [KB]);
  const { overwrite } = ada.device.files;
  let outcome: unknown;
  // Shares the document at the very moment when its content is about to be overwritten. A copy
  // made now could carry on what the user has just deleted, or hold nothing but noise.
  vi.spyOn(ada.device.files, "overwrite").mockImplementationOnce(async (path) => {
    const file = { type: EMsgTypes.file, paths: [message.content], isShared: true } as const;
    const sending = ada.sendMedia({ chatId: chatOf(ada, ben), ...file });
    outcome = await sending.catch(ada.explainTransfer);
    await overwrite(path);
  });
  await ada.deleteFilesForMessages([message]);
  // `outcome` is still undefined if the mock has never run, and then this fails as well.
  expect(outcome).toMatch(/no longer on your phone/);
  expect(await filesOn(ada)).toEqual([]);
});

test("an erasure ends an upload and a download, and leaves no file", async () => {
  const { ada, ben, send, onServer } = await setUp();
  const route = { account: ada.userNumber, chatId: chatOf(ada, ben) };
  const { message } = await send(EMsgTypes.file, [4000 * KB]);
  const row = await arrivalOn(ben, message);
  ben.line.slowTo(100 * KB);
  // The catch is attached at once and turns the rejection into a value. Otherwise it would count
  // as unhandled while the test waits for the erasure.
  const outcome = ben.downloadMedia(row).catch((error: unknown) => error);
  // Waits for real progress, so that the erasure strikes a download under way and not one still to
  // begin.
  await eventually(() => ben.transferOf(row)?.percent ?? 0).toBeGreaterThan(0);
  await ada.eraseForEveryone(route, [message.created]);
  expect(await outcome).toMatchObject({ reason: "missing" });
  expect([await filesOn(ben), ben.transferOf(row)]).toEqual([[], undefined]);

  ada.line.slowTo(100 * KB);
  const going = await send(EMsgTypes.file, [4000 * KB]);
  await eventually(onServer).toEqual([expect.stringMatching(/\.part$/)]);
  await ada.eraseForEveryone(route, [going.message.created]);
  expect(await going.sent).toBe(false);
  expect((await filesOn(ada)).filter((name) => name.endsWith(".sealed"))).toEqual([]);
  ada.line.cut();
});

test("an upload ends with its account's session, and goes once that is back", async () => {
  const { ada, ben, send, onServer } = await setUp();
  const cleo = await register(ada, { userName: "Cleo" });
  // Puts Ada's account back in front after the second one was registered on her phone.
  await makeCurrent(ada, ada);
  ada.line.slowTo(100 * KB);
  const { message, sent, digests } = await send(EMsgTypes.file, [12_000 * KB]);
  await eventually(onServer).toEqual([expect.stringMatching(/\.part$/)]);
  await ada.switchUserWithoutKeyChange(cleo);
  // At full speed, an upload that went on in spite of the switch would soon finish and give true.
  // So the false below comes from the session's end, not from the slow line.
  ada.line.slowTo(Number.POSITIVE_INFINITY);
  expect(await sent).toBe(false);
  await eventually(onServer).toEqual([]);

  await ada.switchUserWithoutKeyChange(ada);
  expect(await digestsOn(ben, message)).toEqual(digests);
  expect(await rowsOf(ben, ada)).toHaveLength(2);
});

test.each([
  { moment: "under way", isWhole: false },
  { moment: "whole, but not yet on its row", isWhole: true },
])(
  "a download that its account's session has ended while it was $moment isn't a failed one",
  async ({ isWhole }) => {
    const { ben, send } = await setUp();
    const cleo = await register(ben, { userName: "Cleo" });
    await makeCurrent(ben, ben);
    const { message } = await send(EMsgTypes.file, [4000 * KB]);
    const row = await arrivalOn(ben, message);
    const leave = () => ben.switchUserWithoutKeyChange(cleo);
    // In place of the download the account is switched, and the call then returns as if the file
    // were whole. The session thus ends just between the file and the entry on its row.
    if (isWhole) vi.spyOn(ben.device.transfers, "downloadFile").mockImplementationOnce(leave);
    else ben.line.slowTo(100 * KB);
    const outcome = ben.downloadMedia(row).catch((error: unknown) => error);
    if (!isWhole) {
      await eventually(() => ben.transferOf(row)?.percent ?? 0).toBeGreaterThan(0);
      await leave();
    }
    expect(await outcome).toMatchObject({ reason: "broken" });
    // Cleo's account is the current one by now, so the owner of the row has to be named.
    const left = await ben.dbService.getMessagebyCreated(message, ben.userNumber);
    // "remote" means that the file can still be fetched. Marked as failed, it would look like a
    // fault of the transfer.
    expect(left && ben.mediaStateOf(left)).toBe("remote");
  },
);

test("a transfer outlives a killed app, a stopped server and a cut line", async () => {
  const { server, ada, ben, send } = await setUp();
  const fast = Number.POSITIVE_INFINITY;
  ada.line.slowTo(100 * KB);
  const { message, digests } = await send(EMsgTypes.file, [4000 * KB]);
  // The document itself and its sealed copy. Waiting for the second makes sure that the sending
  // has got beyond the first steps.
  await eventually(() => filesOn(ada)).toHaveLength(2);
  await server.pause();
  ada.line.cut();
  await eventually(() => rowOn(ada, message)).toMatchObject({ isMediaUploadingFailed: true });
  await server.resume();
  await ada.goOnline();
  // The upload is tried again by itself, so nobody is told that it has failed once the phone knows of the new line.
  await eventually(() => ada.hasFailedHere(message)).toBe(false);
  await eventually(() => filesOn(ada)).toHaveLength(2);

  await ada.goOffline();
  const woken = await ada.restart();
  woken.line.slowTo(fast);
  // Finishing the last run's clean-up before the line is back must not remove what the broken
  // upload still needs.
  await woken.messagesService.getPendingMediaUpdatesAndProcessThem();
  await woken.goOnline();
  await ben.goOnline();
  const row = await arrivalOn(ben, message);
  await eventually(() => filesOn(woken)).toHaveLength(1);

  await ben.goOffline();
  const fetching = vi.spyOn(ben.device.transfers, "downloadFile");
  // The first try breaks at once, as offline. The call isn't awaited, since it should last beyond
  // the failure and end well after the reconnection, without a second request.
  fetching.mockRejectedValueOnce(new TransferError("broken"));
  const fetched = ben.onDownload(row);
  await eventually(() => fetching.mock.calls.length).toBe(1);
  await ben.goOnline();
  expect(ben.mediaStateOf(await fetched)).toBe("fetched");

  const restarted = await ben.restart();
  await restarted.messagesService.getPendingMediaUpdatesAndProcessThem();
  // The restart and its clean-up have to spare the file that was fetched but not opened. The
  // digests below are then read from it.
  expect(restarted.mediaStateOf(await arrivalOn(restarted, row))).toBe("fetched");
  expect(await digestsOn(restarted, message)).toEqual(digests);
  expect(await rowsOf(restarted, ada)).toHaveLength(2);
});

test("a download goes on where a line that comes and goes has broken it", async () => {
  const { ben, send } = await setUp();
  const { message, digests } = await send(EMsgTypes.file, [4000 * KB]);
  const row = await arrivalOn(ben, message);
  const before = ben.line.bytesReceived();
  ben.line.slowTo(1000 * KB);
  const digestsHere = digestsOn(ben, message);
  for (const percent of [25, 50]) {
    await eventually(() => ben.transferOf(row)?.percent ?? 0).toBeGreaterThan(percent);
    ben.line.cut();
    ben.line.restore();
  }
  expect(await digestsHere).toEqual(digests);
  // Beginning anew after each cut would cost at least 1000 KB, then 2000 KB, then the whole 4000
  // KB: 7000 KB in all. Staying below 6000 KB therefore needs a download that goes on where it
  // stopped.
  expect(ben.line.bytesReceived() - before).toBeLessThan(6000 * KB);
});

test("what moved on a line that died unnoticed moves again once the phone has connected anew", async () => {
  const { ada, ben, send, onServer } = await setUp();
  const coming = await send(EMsgTypes.file, [4000 * KB]);
  const row = await arrivalOn(ben, coming.message);
  // So slow that both are still under way when the lines die, also on a busy machine.
  ben.line.slowTo(100 * KB);
  const arrived = digestsOn(ben, row);
  await eventually(() => ben.transferOf(row)?.percent ?? 0).toBeGreaterThan(0);
  ada.line.slowTo(100 * KB);
  const upload = ada.apiService.uploadMediaFile;
  const uploads = vi.spyOn(ada.apiService, "uploadMediaFile");
  // withUploadStallTimeout holds an upload for begun from the first share it hears, and 0 is above
  // the -1 it starts with. Without that report, a new connection wouldn't be held against an
  // upload that stands still.
  uploads.mockImplementation((content, id, following) => {
    // As a browser says it, and Node doesn't.
    following?.onProgress?.(0);
    return upload(content, id, following);
  });
  const going = await send(EMsgTypes.file, [2000 * KB]);
  // Looks for one entry among others, because Ben's file still lies in the same folder.
  await eventually(onServer).toContainEqual(expect.stringMatching(/\.part$/));

  // Nothing gets through any more, but no side is told that the line is closed. The sockets have
  // to find out by themselves, and the loop below waits for that.
  for (const { line } of [ada, ben]) line.swallow("both");
  for (const { line, socketState } of [ada, ben]) {
    await eventually(() => socketState.get()).toBe("connecting");
    line.slowTo(Number.POSITIVE_INFINITY);
    line.restore();
  }
  for (const { socketState } of [ada, ben]) {
    await eventually(() => socketState.get()).toBe("connected");
  }
  const seconds = startStopwatch();
  expect(await arrived).toEqual(coming.digests);
  await eventually(() => uploads.mock.calls.length).toBe(2);
  // An upload counts as still after 8 seconds and is ended 5 seconds later if the phone has
  // connected meanwhile, 13 in all at the most. Below 15, the rescue can't have come from the
  // window of 30 seconds without movement.
  expect(seconds()).toBeLessThan(15);
  expect(await digestsOn(ben, going.message)).toEqual(going.digests);
});

test("a file over the limit, a full server and a full disk are said", async () => {
  const limits = { fileBytes: 800 * KB };
  const { ada, ben, send, onServer } = await setUp({ uploadLimitBytes: KB * KB, limits });
  const uploads = vi.spyOn(ada.apiService, "uploadMediaFile");
  // Exactly as large as the limit of 1 MB, which leaves no room for the bytes that sealing adds.
  // It is refused before an upload begins, hence 0 calls.
  const large = await send(EMsgTypes.file, [KB * KB]);
  expect([await large.sent, uploads.mock.calls.length]).toEqual([false, 0]);
  expect(await rowOn(ada, large.message)).toMatchObject({ isMessageDelivered: false });

  const first = await send(EMsgTypes.file, [500 * KB]);
  // Waits until the first file is on the server for certain. Its 500 KB and another 500 KB are
  // more than the 800 KB allowed, as long as Ben hasn't fetched it.
  const row = await arrivalOn(ben, first.message);
  const second = await send(EMsgTypes.file, [500 * KB]);
  expect(await second.sent).toBe(false);
  // It isn't sent in vain by each connection.
  for (let time = 0; time < 2; time++) {
    await ada.goOffline();
    await ada.goOnline();
    await eventually(() => ada.hasFailedHere(second.message)).toBe(true);
  }
  // One upload for each of the two files of 500 KB. The two reconnections in between have added
  // none.
  expect(uploads).toHaveBeenCalledTimes(2);
  await eventually(() => alertsOn(ada)).toEqual([
    "A file can be 1 MB at most.",
    expect.stringContaining("no room for more files on the server"),
  ]);

  ben.device.setDiskFull(true);
  const full = await ben.downloadMedia(row).catch(ben.explainTransfer);
  expect(full).toContain("no room for this file on your phone");
  ben.device.setDiskFull(false);
  expect(await digestsOn(ben, row)).toEqual(first.digests);
  // Ben's download empties the server, and only that makes room for the retry. The order of these
  // steps can't be changed.
  await eventually(onServer).toEqual([]);
  expect(await ada.retryUpload(second.message)).toBe(true);
  expect(await digestsOn(ben, second.message)).toEqual(second.digests);
});

test("a file that finds no room isn't fetched, and one that fills the phone not again by itself", async () => {
  const { ben, send } = await setUp();
  const sent = await send(EMsgTypes.file, [500 * KB]);
  const row = await arrivalOn(ben, sent.message);
  const { files, transfers } = ben.device;
  const writing = vi.spyOn(files, "write");
  ben.device.setFreeBytes(100 * KB);
  await expect(ben.downloadMedia(row)).rejects.toMatchObject({ name: "QuotaExceededError" });
  // The only write has no content: with 100 KB free for a file of 500 KB, nothing of it may be
  // begun.
  expect(writing.mock.calls).toMatchObject([[expect.anything(), { size: 0 }]]);

  const other = await arrivalOn(ben, (await send(EMsgTypes.file, [KB])).message);
  const { remove } = files;
  vi.spyOn(transfers, "downloadFile").mockImplementationOnce(async () => {
    ben.device.setDiskFull(true);
    throw new DOMException("Full", "QuotaExceededError");
  });
  // Removing the remains gives the space back, as it would on a real disk. There is room again
  // then, yet the row has to be marked as failed, or the phone would fetch the file and fill up
  // once more.
  vi.spyOn(files, "remove").mockImplementationOnce((path) => {
    ben.device.setDiskFull(false);
    return remove(path);
  });
  await expect(ben.downloadMedia(other)).rejects.toMatchObject({ name: "QuotaExceededError" });
  for (const failed of [row, other]) {
    expect((await rowOn(ben, failed))?.isMediaDownloadFailed).toBe(true);
  }
});

test("a file over a proxy's limit goes up once, and its author is told", async () => {
  const { ada, send } = await setUp();
  const uploads = vi.spyOn(ada.apiService, "uploadMediaFile");
  uploads.mockRejectedValue(new ada.ApiError("http", "Cut by a proxy", { status: 413 }));
  const { message, sent } = await send(EMsgTypes.file, [KB]);
  // One call, where a lost upload gets three: the same file would be refused again, so trying on
  // is useless.
  expect([await sent, uploads.mock.calls.length]).toEqual([false, 1]);
  await eventually(() => alertsOn(ada)).toEqual(["The file is too large."]);
  expect(await rowOn(ada, message)).toMatchObject({ isMessageDelivered: false });
});

test("a file that finds its phone too full to be sealed goes once there is space", async () => {
  const { ada, ben, send } = await setUp();
  vi.spyOn(ada.device.transfers, "encryptFile").mockImplementationOnce(async () => {
    ada.device.setDiskFull(true);
    throw new DOMException("Full", "QuotaExceededError");
  });
  const { message, sent } = await send(EMsgTypes.file, [KB]);
  expect(await sent).toBe(false);
  ada.device.setDiskFull(false);
  // Nobody asks for a retry once there is space. The arrival shows that the phone comes back to
  // the file by itself.
  await arrivalOn(ben, message);
});

test("shared with several chats, each gets a copy of its own under its own timer", async () => {
  const { server, ada, ben, send } = await setUp();
  const cleo = await openMessenger(server, "Cleo", { load: loadMedia });
  await befriend(ada, cleo);
  await ada.dbService.updateConversationsbyId(chatOf(ada, ben), { bubbleMessageTimer: 30 });
  const file = new Uint8Array(randomBytes(KB));
  const files = [{ path: await pick(ada, file), text: "both", width: 4, height: 3 }];
  const engine = await ada.mediaEngine.load();
  const chatIds = [chatOf(ada, ben), chatOf(ada, cleo)];
  const share = () =>
    engine.sendMediaMessageToMultipleUsers(chatIds, { type: EMsgTypes.image, files });

  // If only some pictures were sent, they would look like all of them.
  const { copy } = ada.device.files;
  const diskFull = new DOMException("Full", "QuotaExceededError");
  // The first copy works and the second finds the disk full, so the sharing fails when half of it
  // is done.
  vi.spyOn(ada.device.files, "copy").mockImplementationOnce(copy).mockRejectedValueOnce(diskFull);
  await expect(share()).rejects.toBe(diskFull);
  // Just the greeting: not even the chat whose copy had worked may have got a row.
  expect(await rowsOf(ada, ben)).toHaveLength(1);
  // A message to one of these chats doesn't wait for the copies.
  vi.spyOn(ada.device.files, "copy").mockImplementationOnce(async (...paths) => {
    // Sent while the sharing is still copying, and awaited. If messages to this chat had to wait
    // for the copies, both would wait for each other and the test would hang.
    await send(EMsgTypes.voice, [KB]);
    return copy(...paths);
  });
  await share();

  // Two copies of the picture and the voice message. The copy from the failed sharing and the
  // sealed files must have gone.
  await eventually(() => filesOn(ada)).toHaveLength(3);
  for (const [friend, duration] of [
    [ben, 30],
    [cleo, 0],
  ] as const) {
    const [message] = (await rowsOf(ada, friend)).filter(({ type }) => type === EMsgTypes.image);
    if (!message) throw new Error("The picture wasn't stored");
    expect(await digestsOn(friend, message)).toEqual([digestOf(file)]);
    expect(await rowOn(friend, message)).toMatchObject({ duration, imageMetaData: { width: 4 } });
  }
});

test("a video that goes to several chats is rewritten once", async () => {
  const { server, ada, ben } = await setUp();
  const cleo = await openMessenger(server, "Cleo", { load: loadMedia });
  await befriend(ada, cleo);
  const path = await pick(ada, new Uint8Array(randomBytes(KB)));
  const rewriting = vi.spyOn(ada.device.videos, "remuxVideo");
  const chatIds = [ben, cleo].map((friend) => chatOf(ada, friend));
  const engine = await ada.mediaEngine.load();
  await engine.sendMediaMessageToMultipleUsers(chatIds, {
    type: EMsgTypes.video,
    files: [{ path, text: "" }],
  });
  const digests: string[][] = [];
  for (const friend of [ben, cleo]) {
    const [message] = (await rowsOf(ada, friend)).filter(({ type }) => type === EMsgTypes.video);
    if (message) digests.push(await digestsOn(friend, message));
  }
  expect(digests).toHaveLength(2);
  // The two are compared with each other and not with the picked file, since rewriting may change
  // the bytes. A missing message would show in the count of digests above.
  expect(digests[0]).toEqual(digests[1]);
  expect(rewriting).toHaveBeenCalledOnce();
});

test("a companion app's file goes as it is, and is handed over with its key", async () => {
  const { ada, ben, onServer } = await setUp();
  const picked = await pick(ada, new Uint8Array([1, 2, 3]));
  const facts = { size: 3, vemmoID: "v1", fileName: "a", fileExtension: "pdf", fileType: "file" };
  const engine = await ada.mediaEngine.load();
  await engine.sendVemmoFileToMultipleUsers([chatOf(ada, ben)], {
    path: picked,
    key: "hush",
    ...facts,
  });
  const row = await vi.waitUntil(
    async () => (await rowsOf(ben, ada)).find(({ vemmoMeta }) => vemmoMeta),
    { timeout: 30_000 },
  );

  const opened = vi.spyOn(ben.device.transfers, "openInVemmo");
  // Here the row's content is just a file name within the media folder, while the row of a usual
  // document has the folder in front.
  const path = `${MEDIA_FOLDER}/${(await ben.downloadMedia(row)).content}`;
  expect(await (await ben.device.files.read(path)).bytes()).toEqual(new Uint8Array([1, 2, 3]));
  // The key for the content travels in the message and is handed over with the file. The bytes
  // themselves stay as they were picked, as the check before this one shows.
  expect(opened).toHaveBeenCalledWith(path, expect.stringContaining('"fileKey":"hush"'));
  await eventually(() => alertsOn(ben)).toEqual([expect.stringContaining("Vemmo")]);
  await eventually(onServer).toEqual([]);

  const route = { account: ada.userNumber, chatId: chatOf(ada, ben) };
  await ada.eraseForEveryone(route, [row.created]);
  // Opening the file elsewhere must not exempt it from the erasure: the copy in Ben's media folder
  // goes too.
  await eventually(() => ben.device.files.exists(path)).toBe(false);
});
