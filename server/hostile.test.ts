import { readdir, readFile } from "node:fs/promises";
import { join } from "node:path";
import { startTestServer, type TestServer } from "@testing/network/server";
import {
  formWith,
  openRawDevice,
  pinPair,
  type RawDevice,
  type RawPerson,
  type RawReply,
  refused,
  signUpRaw,
} from "@testing/raw/rawApi";
import { openRawSocket } from "@testing/raw/rawSocket";
import { afterAll, afterEach, beforeAll, describe, expect, test, vi } from "vitest";
import { createHash } from "@/wire/digest";
import { recordFrom } from "@/wire/json";
import { OFFICIAL_NUMBERS } from "@/wire/numbers";
import { textsIn } from "./seed/texts";

const WRONG = "0".repeat(64);
const GIF = "GIF89a and then some";

let server: TestServer;
beforeAll(async () => {
  server = await startTestServer();
});
afterAll(() => server.stop());
afterEach(() => vi.useRealTimers());

describe("a request against somebody else", () => {
  let eve: RawPerson;
  let ada: RawPerson;
  let chat: string;
  let call: string;
  let picture: string;
  let groupPicture: string;
  let reserved: string;

  beforeAll(async () => {
    const { store } = server;
    [eve, ada] = [await signUpRaw(server, "Eve"), await signUpRaw(server, "Ada")];
    const bob = await signUpRaw(server, "Bob");
    chat = store.conversations.open(bob.number, ada.number);
    store.conversations.updateMember(chat, ada.number, { isSpam: true, isDeleted: true });
    const parties = { caller: bob.number, receiver: ada.number, callerName: "", receiverName: "" };
    call = store.calls.add({ ...parties, pushId: "CALL_1", isAudioCall: true, status: "missed" });
    picture = await ada.read("POST aws/uploadprofile", formWith(GIF));
    groupPicture = await ada.read("POST aws/groupprofile", formWith(GIF));
    reserved = await ada.read("POST numbers/allocate", {}, "userNumber");
    store.accounts.update(ada.number, { twoStepEmail: "ada@example.org" });
  });

  async function allOfAda() {
    return {
      record: server.store.accounts.get(ada.number),
      friends: await ada.ask("GET userFriend/getall"),
      chat: await ada.ask(`GET /api/conversations/getById/${chat}`),
      calls: await ada.ask("GET /api/getAllCallMetaData/50/1"),
      devices: server.store.devices.all(ada.number),
      isReserved: server.store.numbers.isReserved(reserved, ada.udid),
      files: [(await fetch(picture)).status, (await fetch(groupPicture)).status],
    };
  }

  const registration = async (userNumber: string) => ({
    userNumber,
    udid: ada.udid,
    userName: "Eve",
    publicKey: "mine",
    password: WRONG,
    pin: await pinPair("0000"),
    pinStatus: "FOUR",
  });

  // "ok" where the request can be read as one about the sender's own account.
  // biome-ignore format: one case a line
  const cases: [string, "ok" | "error", () => Promise<RawReply>][] = [
    ["her number in an update", "ok", () => eve.ask("PUT users", { userNumber: ada.number, userName: "Owned" })],
    ["her number in a key change", "ok", () => eve.ask("POST settings/keychange", { Quon: ada.number, publicKey: "mine" })],
    ["switching her two-step off", "ok", () => eve.ask(`POST UsersRecovery/removenumber?userNumber=${ada.number}`, { CurrentPassword: eve.password })],
    ["reporting her PIN", "error", () => eve.ask("POST users/verifypin", { usernumber: ada.number, PIN: ada.pin })],
    ["registering her number", "error", async () => eve.ask("POST users/register", await registration(ada.number))],
    ["registering her reservation", "error", async () => eve.ask("POST users/register", await registration(reserved))],
    ["releasing her reservation", "ok", () => eve.ask("POST Users/releasenum", { UserNumber: reserved })],
    ["a token for a strange device", "error", () => eve.ask("POST transporter/ntksync", { userNumber: ada.number, password: ada.password, deviceUdid: eve.udid })],
    ["signing in under her device id", "ok", () => eve.ask("POST users/login", { userNumber: ada.number, pin: ada.pin, DeviceUdid: ada.udid })],
    ["signing in as an official account", "error", () => eve.ask("POST users/switch", { userNumber: OFFICIAL_NUMBERS.support, password: WRONG })],
    ["befriending her without a link", "error", () => eve.ask("POST userFriend/link", { friendNumber: ada.number })],
    ["reading her chat", "error", () => eve.ask(`GET /api/conversations/getById/${chat}`)],
    ["accepting her request", "error", () => eve.ask(`POST /api/conversations/setSpam/${chat}`, {})],
    ["reviving her chat", "error", () => eve.ask(`POST /api/conversations/updateDeleteFalse/${chat}`, {})],
    ["deleting her call", "ok", () => eve.ask(`GET /api/deleteCallRecord/${call}`)],
    ["unlinking her device", "ok", () => eve.ask("POST users/rmdevice", { Key: ada.udid })],
    ["wiping her device", "ok", () => eve.ask("POST /api/device/changedevice", { userNumber: ada.number, deviceUDID: ada.udid, clearData: true })],
    ["deleting her picture", "error", () => eve.ask("POST aws/delete", { files: [picture] })],
    ["replacing her picture", "ok", () => eve.ask(`POST aws/uploadprofile?url=${picture}`, formWith(GIF))],
    ["replacing her group's picture", "ok", () => eve.ask(`POST aws/groupprofile?url=${groupPicture}`, formWith(GIF))],
    ["removing her group's picture", "error", () => eve.ask("POST aws/removegp", { value: groupPicture })],
    ["a path for a message id", "error", () => ada.ask("GET /api/messages/deleteSingleMessage/..%2F..%2FdeleteAllMyCallRecord")],
    ["a path for a file", "ok", () => eve.ask("POST aws/delete", { files: ["/files/../yarvo.db"] })],
    ["a path for a file name", "ok", () => eve.ask("POST /api/aws/errorfiles", formWith("log", "../yarvo.db"))],
    ["a page for a picture", "error", () => ada.ask("POST aws/uploadprofile", formWith("<script>alert(1)</script>"))],
    ["one field that doesn't fit", "error", () => ada.ask("PUT users", { userName: "Changed", allowCalls: "SOMETIMES" })],
    ["fields that no client may set", "ok", () => ada.ask("PUT users", { imageUrl: "https://spy.example/x.png", isTwoFactor: false, recoveryEmail: "eve@example.org", isPsdChange: true, enticeKey: WRONG })],
  ];

  test.each(cases)("%s changes nothing of hers", async (_name, status, attack) => {
    const before = await allOfAda();
    const reply = await attack();
    expect(reply.status).toBe(status);
    expect(JSON.stringify(reply)).not.toMatch(new RegExp(`authToken|${ada.udid}`));
    expect(await allOfAda()).toEqual(before);
  });

  test("a device token opens no account", async () => {
    const stranger = await openRawDevice(server);
    expect((await stranger.ask("GET users")).status).toBe("401");
  });

  test("a stored file is never a page, and nothing beside the files is served", async () => {
    const url = await eve.read("POST aws/uploadfilesv2", formWith("<script></script>", "x.html"));
    const { headers } = await fetch(url);
    expect(headers.get("Content-Type")).toBe("application/octet-stream");
    expect(headers.get("X-Content-Type-Options")).toBe("nosniff");
    expect(headers.get("Content-Security-Policy")).toContain("sandbox");
    expect((await fetch(`${server.url}/files/..%2Fyarvo.db`)).status).toBe(404);
  });

  test("trawling for numbers is stopped, while chats go on", async () => {
    const trawler = await signUpRaw(server);
    server.store.conversations.open(ada.number, trawler.number);
    const lookUp = (number: string) =>
      trawler.ask(`GET UserFriend/getuserreferral?friendNumber=${number}`);
    // Old messages hold the numbers of people who have left, and phones ask for those by themselves.
    const gone = await signUpRaw(server);
    await gone.change("POST users/deactive");
    for (let time = 0; time < 30; time++) await lookUp(gone.number);
    expect((await lookUp(eve.number)).status).toBe("ok");
    for (let miss = 0; miss < 30; miss++) await lookUp(`0000009${10 + miss}`);
    expect(await lookUp(eve.number)).toMatchObject(refused("too_many_requests"));
    expect((await lookUp(ada.number)).status).toBe("ok");
  });
});

test("what holds more than any input may isn't even read, wherever it stands", async () => {
  const eve = await signUpRaw(server);
  const socket = await openRawSocket(server, eve);
  const parse = vi.spyOn(JSON, "parse");
  const list = Array(100_000).fill(0);
  const within = JSON.stringify(list);
  const replies = [
    await eve.ask("POST users/login", { list }),
    await socket.ask("DELETE_MULTIPLE_MESSAGES", list),
    await socket.ask("DELETE_MULTIPLE_MESSAGES", within),
    await socket.ask("DELETE_MULTIPLE_MESSAGES", JSON.stringify(within)),
  ];
  const read = parse.mock.results.flatMap(({ value }) =>
    Array.isArray(value) ? [value.length] : [],
  );
  vi.restoreAllMocks();
  socket.close();
  expect(replies.map((reply) => recordFrom(reply).status)).toEqual(Array(4).fill("error"));
  expect(Math.max(...read)).toBeLessThan(list.length);
});

describe("guessing", () => {
  type Door = (victim: RawPerson, guesser: RawDevice, guess: string) => Promise<RawReply>;
  const answers = (answer: string) =>
    JSON.stringify(
      textsIn()
        .questions.slice(0, 3)
        .map((question) => ({ question, answer })),
    );

  // biome-ignore format: one door a line
  const doors: Record<string, Door> = {
    login: (v, g, pin) => g.ask("POST users/login", { userNumber: v.number, pin }),
    confirmlogin: (v, g, pin) => g.ask("POST users/confirmlogin", { userNumber: v.number, pin }),
    switch: (v, g, password) => g.ask("POST users/switch", { userNumber: v.number, password }),
    confirmation: (v, g, Password) => g.ask("POST users/confirmation", { UserNumber: v.number, Password }),
    ntksync: (v, g, password) => g.ask("POST transporter/ntksync", { userNumber: v.number, password, deviceUdid: v.udid }),
    verifypin: (v, _, pin) => v.ask("POST Users/verifypin", { pin }),
    enticekey: (v, _, PIN) => v.ask("POST users/enticekey", { PIN, EnticeKey: WRONG }),
    verifypsw: (v, g, Password) => g.ask("POST usersRecovery/verifypsw", { userNumber: v.number, Password }),
    resetpin: async (v, g, RecoveryMeta) => g.ask("POST users/resetpin", { userNumber: v.number, RecoveryType: "password", RecoveryMeta, PIN: await pinPair("0000"), pinStatus: "FOUR", password: WRONG }),
    ssphrase: (v, g, phrase) => g.ask("POST Account/ssphrase", { userNumber: v.number, phrase }),
    ssquestionvf: (v, g, guess) => g.ask("POST Account/ssquestionvf", { UserNumber: v.number, Questions: answers(guess) }),
    changepin: async (v, _, CurrentPassword) => v.ask("POST users/changepin", { CurrentPassword, PIN: await pinPair("0000"), pinStatus: "FOUR", password: WRONG }),
    changepassword: (v, _, CurrentPassword) => v.ask("POST users/changepassword", { CurrentPassword, Password: WRONG }),
  };

  const signIn = (person: RawPerson, pin = person.pin) =>
    person.ask("POST users/login", { userNumber: person.number, pin });

  test.each(Object.entries(doors))("at %s locks that way in, even in a burst", async (_, door) => {
    const [victim, guesser] = [await signUpRaw(server), await openRawDevice(server)];
    const guesses = await Promise.all([..."abcdefgh"].map(createHash));
    const replies = await Promise.all(guesses.map((guess) => door(victim, guesser, guess)));

    expect(replies.map(({ status }) => status)).toEqual(guesses.map(() => "error"));
    // The attempts have a connection each and may arrive in any order, so only their number counts.
    const judged = replies.filter((reply) => !/Too many wrong/.test(JSON.stringify(reply)));
    expect(judged).toHaveLength(5);
  });

  test("a lock outlasts a restart, and then ends", async () => {
    const ada = await signUpRaw(server);
    for (let attempt = 0; attempt < 5; attempt++) await signIn(ada, WRONG);
    await server.restart();
    expect(await signIn(ada)).toMatchObject(refused("account_locked"));
    vi.setSystemTime(Date.now() + 61_000);
    expect((await signIn(ada)).status).toBe("ok");
  });

  test("knowing the PIN buys no more guesses at the password", async () => {
    const ada = await signUpRaw(server);
    await ada.change("POST users/changepassword", { Password: await createHash("own") });
    const enter = (Password: string) =>
      ada.ask("POST users/confirmation", { UserNumber: ada.number, Password });
    for (let attempt = 0; attempt < 5; attempt++) {
      expect((await signIn(ada)).status).toBe("ok");
      await enter(WRONG);
    }
    expect(await enter(await createHash("own"))).toMatchObject(refused("account_locked"));
  });

  test("a change that is sent again tries no password for free", async () => {
    const ada = await signUpRaw(server);
    const changeTo = async (next: string) =>
      ada.ask("POST users/changepassword", {
        CurrentPassword: WRONG,
        Password: await createHash(next),
      });
    await ada.change("POST users/changepassword", { Password: await createHash("own") });
    for (const guess of "abcde") await changeTo(guess);
    expect(await changeTo("own")).toMatchObject(refused("account_locked"));
  });

  test("devices that are only being linked bring no new guesses", async () => {
    const ada = await signUpRaw(server);
    async function guess(password: string): Promise<RawReply> {
      const device = await openRawDevice(server);
      const request = { deviceUdid: device.udid, CurrentPassword: ada.password };
      const registered = await ada.ask("POST users/device", request);
      if (registered.status !== "ok") return registered;
      return device.ask("POST users/switch", { userNumber: ada.number, password });
    }
    for (const wrong of "abcde") await guess(await createHash(wrong));
    expect(await guess(ada.password)).toMatchObject(refused("account_locked"));
  });

  test("a device that keeps renewing with an outdated password locks nobody out", async () => {
    const ada = await signUpRaw(server);
    for (let attempt = 0; attempt < 8; attempt++) await doors.ntksync?.(ada, ada, WRONG);
    expect((await signIn(ada)).status).toBe("ok");
  });
});

test("neither the disk nor the log holds a secret or a message's key", async () => {
  const ada = await signUpRaw(server);
  await ada.change("POST questions/phrase", { phrase: "purple walrus" });
  await ada.read("POST UsersRecovery/recoemailcd", { Email: "ada@example.org" });
  const code = await server.lastMailedCode();
  const metaData = JSON.stringify({ created: "1", mediaHash: "group key", vemmoMeta: "file key" });
  await ada.read("POST /api/addLog", { logType: "MESSAGE_DECRYPTION", message: "lost", metaData });
  await ada.ask("POST settings/translate", { text: "bonjour mon amour" });

  const names = (await readdir(server.dataFolder)).filter((name) => name.startsWith("yarvo.db"));
  const files = names.map((name) => readFile(join(server.dataFolder, name), "latin1"));
  const everything = [...(await Promise.all(files)), ...server.logged].join();
  const secrets = [ada.pin, ada.password, ada.token, await createHash(code), "purple walrus"];
  expect(everything).toContain(ada.number);
  expect(
    [...secrets, "group key", "file key", "bonjour"].filter((text) => everything.includes(text)),
  ).toEqual([]);
});
