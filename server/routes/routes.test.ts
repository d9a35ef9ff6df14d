/*
 * Checks what the routes answer and what they leave in the store. One server serves all the tests,
 * and before each of them Ada and Bob sign up anew, so contacts, links and calls don't carry over.
 * The data folder, the reports and the count of reports by address do, which makes some tests
 * depend on what ran before. Most requests go through the raw API as an app would send them; the
 * tests reach into server.store for what can't be brought about or seen from outside.
 */
import { readdir, rm } from "node:fs/promises";
import { createServer } from "node:http";
import { join } from "node:path";
import { text } from "node:stream/consumers";
import { expectFaults } from "@testing/faults";
import { startTestServer, type TestServer } from "@testing/network/server";
import { formWith, openRawDevice, type RawPerson, refused, signUpRaw } from "@testing/raw/rawApi";
import { afterAll, beforeAll, beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { z } from "zod";
import { formatNumber } from "@/wire/numbers";
import { CATEGORIES } from "../seed/catalogue";
import { jsonColumn } from "../store/database";
import { DAY } from "../time";

/**
 * Filled by a test while the servers are running, so it must stay the same array.
 */
const supportTeam: string[] = [];
let server: TestServer;
let ada: RawPerson;
let bob: RawPerson;
beforeAll(async () => {
  const limits = { reportsByAddress: 30 };
  server = await startTestServer({ uploadLimitBytes: 1000, limits, supportTeam });
});
beforeEach(async () => {
  [ada, bob] = [await signUpRaw(server, "Ada"), await signUpRaw(server, "Bob")];
});
afterAll(() => server.stop());

const referral = (person: RawPerson) =>
  `GET UserFriend/getuserreferral?friendNumber=${person.number}`;
/**
 * The last part of a link's path is the key that the route asks for.
 */
const info = (link: string) => `GET users/linkinfo?key=${link.split("/").at(-1)}`;

test("a person's record depends on who asks", async () => {
  await ada.read("POST userFriend", { friendNumber: bob.number, friendName: "Bobby" });
  await bob.read("POST UserFriend/block", { friendNumber: ada.number });
  // Ada sees the name she has given Bob, and his own one beside it.
  expect((await ada.ask(referral(bob))).data).toMatchObject({
    userName: "Bobby",
    userAlias: "Bob",
    isInMyContacts: true,
    imHisFriend: false,
    isBlockedByMe: false,
    isBlockedByFriend: true,
  });
  // Bob has not added Ada, so her formatted number takes the place of a name.
  expect((await bob.ask(referral(ada))).data).toMatchObject({
    userName: formatNumber(ada.number),
    userAlias: "Ada",
    whatsMyName: "",
    isInMyContacts: false,
    imHisFriend: true,
    isBlockedByMe: true,
  });
});

test("an open app of the last release signs people in, and knows its own backup", async () => {
  const asked = { userNumber: ada.number };
  expect(await bob.read("POST users/recoveryopt", asked, "isReverseS")).toBe("false");
  // Puts a snapshot straight into the store, as if Ada's phone had made it.
  server.store.backups.snapshotStored(ada.number, { deviceName: "", deviceUdid: ada.udid });
  const writer = (body = {}) => ada.read("POST /api/backup/setting", body, "deviceUdid");
  // An app that doesn't say which device it is gets an empty answer; one that does gets its own id
  // back.
  expect([await writer(), await writer({ DeviceUdid: ada.udid })]).toEqual(["", ada.udid]);
});

test("nobody passes for the service, whatever his app lets him ask for", async () => {
  await expect(signUpRaw(server, "Yarvo Support")).rejects.toThrow();
  // The second letter is the Cyrillic one that looks like a Latin a, so comparing the plain text
  // wouldn't find the likeness.
  const userName = "Y\u0430rvo Support";
  // The name is dropped without an error, and the language from the same request is still taken.
  expect(await ada.read("PUT users", { userName, language: "fr" }, "userName")).toBe("Ada");
  expect(await ada.read("GET users", undefined, "language")).toBe("fr");
});

test("the date of a key moves with the key, and only with it", async () => {
  const date = () => bob.read(referral(ada), undefined, "dateModified");
  const first = await date();
  // A key sent along with a new name leaves the date alone.
  await ada.read("PUT users", { publicKey: "key of Ada", userName: "Ada Q" });
  expect(await date()).toBe(first);
  await ada.read("POST settings/keychange", { publicKey: "another" });
  expect(Date.parse(await date())).toBeGreaterThan(Date.parse(first));
});

test("a share link makes one pair of friends", async () => {
  // Leaves traces of an earlier friendship, which the link has to cope with. Further down Bob sees
  // "Ada" again, not "Once".
  await bob.read("POST userFriend", { friendNumber: ada.number, friendName: "Once" });
  await bob.read("POST userFriend/unfreind", { friendNumber: ada.number });
  const link = await ada.read("GET users/sharelink");
  // Her own link is of no use to her, and trying it doesn't use it up: Bob can still follow it.
  expect(await ada.ask(info(link))).toMatchObject(refused("not_possible"));
  expect(await bob.read(info(link), undefined, "userName")).toBe("Ada");
  await bob.read("POST userFriend/link", { friendNumber: ada.number });

  // Ada has done nothing but hand out the link, and has Bob on her list once.
  expect((await ada.ask("GET userFriend/getall")).data).toEqual([{ userNumber: bob.number }]);
  expect(await bob.read(referral(ada), undefined, "userName")).toBe("Ada");
  expect((await bob.ask(info(link))).data).toMatchObject({
    statusCode: "already_friends",
    userNumber: ada.number,
  });
  // Bob has used the link, so a third person comes too late.
  const eve = await signUpRaw(server, "Eve");
  expect(await eve.ask(info(link))).toMatchObject(refused("expired"));
});

test("who calls himself like a contact enters by a link as another, and so again until he is given a name", async () => {
  await ada.read("POST userFriend", { friendNumber: bob.number, friendName: "Holz Schmidt" });
  // Differs from the contact's name in nothing but the capitals and the dot.
  const stranger = await signUpRaw(server, "holz.schmidt");
  await stranger.read(info(await ada.read("GET users/qrlink")));
  await stranger.read("POST userFriend/link", { friendNumber: ada.number });
  const nameNow = () => ada.read(referral(stranger), undefined, "userName");
  // The last three digits of his number tell him from the contact.
  const told = `holz.schmidt (${stranger.number.slice(-3)})`;
  expect(await nameNow()).toBe(told);

  const { number: friendNumber } = stranger;
  // Adding him again without a name must not drop the digits; a name of Ada's own choice, even the
  // same as the other's, does.
  await ada.read("POST userFriend/unfreind", { friendNumber });
  await ada.read("POST userFriend", { friendNumber });
  expect(await nameNow()).toBe(told);
  await ada.read("POST userFriend", { friendNumber, friendName: "Holz Schmidt" });
  expect(await nameNow()).toBe("Holz Schmidt");
});

test("a share link says that it has expired, however long ago that was", async () => {
  const link = await ada.read("GET users/sharelink");
  onTestFinished(() => void vi.useRealTimers());
  for (const days of [8, 60]) {
    // Fakes the date alone, so the timers of the network go on. In the second turn the clock is
    // already 8 days ahead, which makes 68 days in all.
    vi.useFakeTimers({ toFake: ["Date"], now: Date.now() + days * DAY });
    // The clean-up must leave enough of the link to tell an expired one from one that never was.
    server.store.links.forgetOld();
    const visitor = await signUpRaw(server, "Cleo");
    expect(await visitor.ask(info(link)), `${days} days`).toMatchObject(refused("expired"));
  }
});

test("who followed a link may repeat that, but not once its owner has removed him", async () => {
  const follow = async () =>
    (await bob.ask("POST userFriend/link", { friendNumber: ada.number })).status;
  await bob.read(info(await ada.read("GET users/sharelink")));
  expect([await follow(), await follow()]).toEqual(["ok", "ok"]);
  await ada.read("POST userFriend/unfreind", { friendNumber: bob.number });
  expect(await follow()).toBe("error");
});

test.each(["sharelink", "qrlink", "reset"])(
  "a link brings back whom its owner had removed only if it is newer (%s)",
  async (newLink) => {
    const add = () => bob.ask("POST userFriend/link", { friendNumber: ada.number });
    // All three are made before the removal, but Bob opens just the first of them.
    const links = ["sharelink", "sharelink", "qrlink"].map((kind) => ada.read(`GET users/${kind}`));
    const earlier = await Promise.all(links);
    await bob.read(info(earlier[0] ?? ""));
    await add();
    await ada.read("POST userFriend/unfreind", { friendNumber: bob.number });
    async function tryAll(): Promise<void> {
      for (const link of earlier)
        expect(await bob.ask(info(link))).toMatchObject(refused("expired"));
      expect((await add()).status).toBe("error");
    }
    // Tried while Ada is still on Bob's list, and again after he has removed her: his own removal
    // must not bring the old links back to life.
    await tryAll();
    await bob.read("POST userFriend/unfreind", { friendNumber: ada.number });
    await tryAll();

    const link = await ada.read(`GET users/${newLink}`);
    expect(await bob.read(info(link), undefined, "userName")).toBe("Ada");
    // Cleo was not removed, so the old QR code still works for her, unless Ada has reset it.
    const cleo = await signUpRaw(server, "Cleo");
    const isReset = newLink === "reset";
    // Of the code that was there before, she may have printed cards.
    expect((await cleo.ask(info(earlier[2] ?? ""))).status).toBe(isReset ? "error" : "ok");
    expect((await add()).status).toBe("ok");
    expect((await ada.ask("GET userFriend/getall")).data).toEqual([{ userNumber: bob.number }]);
  },
);

test("whoever has cut somebody off comes back to him by his old code", async () => {
  const code = await ada.read("GET users/qrlink");
  await bob.read(info(code));
  await bob.read("POST userFriend/link", { friendNumber: ada.number });
  await bob.read("POST userFriend/unfreind", { friendNumber: ada.number });
  // Her phone follows.
  await ada.read("POST userFriend/unfreind", { friendNumber: bob.number, upTo: Date.now() });
  // The removal that carries upTo merely follows Bob's own and isn't held against him, so the old
  // code still lets him in.
  expect(await bob.read(info(code), undefined, "userName")).toBe("Ada");

  // She removes him as well.
  await ada.read("POST userFriend/unfreind", { friendNumber: bob.number });
  expect(await bob.ask(info(code))).toMatchObject(refused("expired"));
  expect((await bob.ask("POST userFriend/link", { friendNumber: ada.number })).status).toBe(
    "error",
  );
  // After a removal of her own Ada gets another code to show, for the old one no longer works for
  // Bob.
  expect(await ada.read("GET users/qrlink")).not.toBe(code);
});

test("a replaced QR link is dead, also for whoever has just scanned it", async () => {
  const link = await ada.read("GET users/qrlink");
  // Asking again gives the same link; it takes a reset to change it.
  expect(await ada.read("GET users/qrlink")).toBe(link);
  await bob.read(info(link));
  const fresh = await ada.read("GET users/reset");
  expect(await bob.ask(info(link))).toMatchObject(refused("expired"));
  // Bob looked at the link while it was good, but that no longer entitles him to add her.
  const added = await bob.ask("POST userFriend/link", { friendNumber: ada.number });
  expect(added.status).toBe("error");
  expect((await bob.ask(info(fresh))).status).toBe("ok");
});

test("a phone that loses the account amid a long request changes nothing more, and learns nothing", async () => {
  const { contacts, devices, accounts } = server.store;
  const whoAdded = vi.spyOn(contacts, "whoAdded");
  onTestFinished(() => whoAdded.mockRestore());
  // In the last stretch before it writes.
  whoAdded.mockImplementationOnce(() => {
    // The request came with a good token and loses the account halfway, so checking at the start
    // alone would let it write.
    devices.makePrimary({ account: ada.number, udid: "the next phone" });
    return [];
  });
  const policy = { FriendIds: "", ScreenshotPolicy: 2 };
  expect((await ada.ask("POST userFriend/sspolicy", policy)).status).toBe("401");
  expect(accounts.get(ada.number).profile.ssPolicy).not.toBe(2);
});

test("accepting a request, renaming and deleting calls touch the own side only", async () => {
  const { conversations, calls } = server.store;
  const chat = conversations.open(ada.number, bob.number);
  conversations.updateMember(chat, bob.number, { isSpam: true });
  // Ada accepts on her own side, so the mark on Bob's side stays until he does the same.
  await ada.read(`POST /api/conversations/setSpam/${chat}`, {});
  expect(conversations.member(chat, bob.number)?.isSpam).toBe(true);
  await bob.read(`POST /api/conversations/setSpam/${chat}`, {});
  expect(conversations.member(chat, bob.number)?.isSpam).toBe(false);

  const names = { callerName: "Ada", receiverName: "Bob" };
  const parties = { ...names, caller: ada.number, receiver: bob.number };
  const id = calls.add({ ...parties, pushId: "CALL_1", isAudioCall: true, status: "missed" });
  const log = async (who: RawPerson) => (await who.ask("GET /api/getAllCallMetaData/50/1")).data;
  await ada.read("POST /api/callMetaData/updateName", { otherNumber: bob.number, name: "Bore" });
  expect(await log(ada)).toMatchObject([{ receiverName: "Bore" }]);
  // The encoded space after the id must not keep the call from being found.
  await ada.read(`GET /api/deleteCallRecord/${id}%20`);
  // Ada's list is empty, while Bob still has the call with the names as they were, untouched by
  // her renaming.
  expect([await log(ada), await log(bob)]).toMatchObject([[], [{ id, ...names }]]);
});

test("an upload is not for a stranger to remove, and too much leaves nothing behind", async () => {
  const url = await ada.read("POST aws/uploadfilesv2", formWith("ciphertext"));
  expect(await (await fetch(url)).text()).toBe("ciphertext");
  expect((await fetch(url, { method: "HEAD" })).headers.get("Content-Length")).toBe("10");
  expect(await bob.ask("POST aws/delete", { files: [url] })).toMatchObject(refused("not_allowed"));
  await ada.read("POST aws/delete", { files: [url] });
  expect((await fetch(url)).status).toBe(404);

  const lost = await ada.read("POST aws/uploadfilesv2", formWith("not in the backup"));
  // A file's address has the same path as its place in the data folder. Its row stays in the
  // database, so this is a known file that is missing.
  await rm(join(server.dataFolder, new URL(lost).pathname));
  expect((await fetch(lost)).status).toBe(404);

  // 200,000 bytes against the 1000 that the server was started with.
  expect(await ada.ask("POST aws/uploadfilesv2", formWith("x".repeat(200_000)))).toMatchObject(
    refused("file_too_large"),
  );
  // The folder is shared, so a test placed before this one must remove the files it uploads.
  expect(await readdir(join(server.dataFolder, "files"))).toEqual([]);
});

test.each(["aws/uploadprofile", "aws/groupprofile"])(
  "no browser keeps a picture from %s once the app has erased its copy",
  async (route) => {
    const url = await ada.read(`POST ${route}`, formWith("GIF89a"));
    expect((await fetch(url)).headers.get("Cache-Control")).toBe("no-store");
  },
);

test("a picture that couldn't be read once is read anew", async () => {
  // expect.fail throws, so beyond this line both names are known to be there.
  const { code, picture } = CATEGORIES[0]?.packs[0].icon ?? expect.fail("The catalogue is empty");
  // Fails once and then works. If the failure were remembered in place of the picture, the second
  // answer would be 500 too.
  vi.spyOn(picture, "render").mockRejectedValueOnce(new Error("Too many open files"));
  expectFaults(/Too many open files/);
  const fetched = async () => (await fetch(`${server.url}/art/${code}.png`)).status;
  expect([await fetched(), await fetched()]).toEqual([500, 200]);
});

test("the sticker catalogue ends, and every picture in it can be fetched", async () => {
  const pageSchema = z.array(z.object({ stickerUrl: z.string() }));
  const urls: string[] = [`${server.url}/tutorial/en/dark/d1.png`];
  // Has no bound of its own: the empty page ends it, and a catalogue that never gave one would run
  // the test out of time.
  for (let index = 0; ; index++) {
    const query = `lastDate=&lang=&index=${index}&pageSize=8`;
    const page = pageSchema.parse((await ada.ask(`GET /sticker/api/stickers/all?${query}`)).data);
    if (page.length === 0) break;
    urls.push(...page.map(({ stickerUrl }) => stickerUrl));
  }
  // More than 16 addresses at 8 a page show that the pages really differ.
  expect(new Set(urls).size).toBeGreaterThan(16);
  for (const url of urls) {
    // The first byte of a PNG isn't valid UTF-8 and becomes one replacement character, which the
    // dot matches. The others are SVG pictures and JSON.
    expect(await (await fetch(url)).text(), url).toMatch(/^(.PNG|<svg |\{"v":)/);
  }
});

test("backup keys come back to their owner alone, until they are reset", async () => {
  const keysOf = async (who: RawPerson) =>
    (await who.ask("POST /api/Backup/recovery", { CurrentPassword: who.password })).data;
  const update = () => ada.change("POST /api/Backup/recovery/update", { CloudPassword: "newer" });
  // There is nothing to update yet, and the update must not create it.
  expect(await update()).toBe("not_exists");
  await ada.change("POST /api/Backup/recovery/add", { RecoveryPhrase: "r", CloudPassword: "c" });
  await update();
  // The update has replaced the password and left the phrase as it was.
  expect(await keysOf(ada)).toEqual({ cloudPassword: "newer", recoveryPhrase: "r" });
  expect(await keysOf(bob)).toEqual({ cloudPassword: "", recoveryPhrase: "" });
  await ada.change("POST /api/Backup/reset", {});
  expect(await ada.read("POST /api/Backup/status", {}, "hasRecovery")).toBe("false");
});

test("outside services are used where one is named, and never made up", async () => {
  const translate = (who: RawPerson) => who.ask("POST settings/translate", { text: "hola" });
  supportTeam.push(ada.number);
  // This server has no address for translations, so even a member of the team is told so.
  expect(await translate(ada)).toMatchObject(refused("translation_unavailable"));

  // Plays both services: it gives back what it was sent as the translation, and fails for mail.
  const service = createServer(async (request, response) => {
    response.statusCode = request.url === "/mail" ? 503 : 200;
    response.end(JSON.stringify({ translatedText: await text(request) }));
  }).listen(0);
  // Port 0 lets the system choose a free one. address() may also give a string or null, hence the
  // check.
  const { port } = z.object({ port: z.number() }).parse(service.address());
  const base = `http://127.0.0.1:${port}`;
  const connected = await startTestServer({
    supportTeam,
    translateUrl: base,
    mailUrl: `${base}/mail`,
    limits: { translations: 1 },
  });
  onTestFinished(async () => {
    await connected.stop();
    service.close();
  });

  const cleo = await signUpRaw(connected);
  expect(await translate(cleo)).toMatchObject(refused("not_allowed"));
  // Takes effect at once, without a restart.
  supportTeam.push(cleo.number);
  // The echo contains the request, so finding the word shows that it was passed on.
  expect((await translate(cleo)).data).toMatch(/^{"translatedText":.*hola/);
  expect(await translate(cleo)).toMatchObject(refused("too_many_requests"));
  expect(await cleo.ask("POST UsersRecovery/sendmailcd", { email: "c@example.org" })).toMatchObject(
    refused("mail_failed"),
  );
});

test("who knows a group by its link alone reports its creator without being told who that is", async () => {
  const { db, groups } = server.store;
  const [groupId, keys] = ["1700000000000", { publicKey: "key", sealedKey: "key" }];
  groups.create({ id: groupId, creator: ada.number, ...keys }, { groupName: "Spam" });
  // Bob can't name the creator, so quon stays empty; the server fills it in from the group.
  const report = { module: "group", identifier: "Spam", quon: "", groupId, contentTitle: "Spam" };
  // The answer is empty, so it doesn't tell him either.
  expect(await bob.read("POST users/reportcontent", report)).toBe("");
  const made = "SELECT body FROM reports WHERE kind = 'abuse' AND account = ?";
  const [kept] = db.all(z.object({ body: jsonColumn(z.unknown()) }), made, bob.number);
  expect(kept?.body).toMatchObject({ groupId, quon: ada.number });
});

test("crash reports need no token, and a flood is turned away", async () => {
  ada.token = "";
  const report = () => ada.ask("POST /api/crash/jcrash", { message: "<b>", stack: "at x" });
  // 30 is the limit set at the start. The count belongs to the address, so an earlier test that
  // reports a crash from here would use some of it up.
  for (let sent = 0; sent < 30; sent++) expect((await report()).status).toBe("ok");
  expect(await report()).toMatchObject(refused("too_many_requests"));
});

test("made-up crash reports push out each other, and no true ones", async () => {
  const { reports, db, transaction } = server.store;
  // One transaction for all, so the thousand rows are committed together.
  transaction(() => {
    for (let sender = 0; sender < 1000; sender++) {
      reports.add("crash", null, { message: "a true one" }, `somebody ${sender}`);
    }
  });
  // Each of these networks is within its limit, and a provider hands them all to one customer.
  for (const network of ["1200", "3400", "5600"]) {
    // The three addresses differ in the fourth group alone, so they have their first 48 bits in
    // common.
    const flooder = await openRawDevice({ url: server.url, address: `2001:db8:77:${network}::1` });
    // 20 from each stay below the 30 of an address, so none is refused; together they are 60.
    for (let sent = 0; sent < 20; sent++) {
      await flooder.ask("POST /api/crash/jcrash", { message: "made up" });
    }
  }
  const shape = z.object({ body: z.string() });
  const kept = db.all(shape, "SELECT body FROM reports WHERE kind = 'crash'");
  // The store is full at a thousand, so whatever is added pushes something out. Of the 60 made-up
  // ones fewer than 5 may remain.
  expect(kept).toHaveLength(1000);
  expect(kept.filter(({ body }) => body.includes("made up")).length).toBeLessThan(5);
});
