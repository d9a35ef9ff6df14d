/** Attacks whatever the server lists as its routes and events, so a new one needs no line here. */
import { isDeepStrictEqual } from "node:util";
import { createCodec } from "@server/socket/line/codec";
import { startTestServer } from "@testing/network/server";
import { openRawDevice, pinPair, type RawPerson, signUpRaw } from "@testing/raw/rawApi";
import {
  addDevice,
  type Credentials,
  openRawSocket,
  PATIENCE,
  type RawSocket,
} from "@testing/raw/rawSocket";
import { placesIn, type Suggest, samplesOf, spoil } from "@testing/samples";
import { afterAll, describe, expect, onTestFinished, test, vi } from "vitest";
import { z } from "zod";
import { createChatID } from "@/wire/chatId";
import { createHash } from "@/wire/digest";
import { isRecord, parseJson, recordFrom } from "@/wire/json";
import { FOLLOWED } from "@/wire/settingViews";
import type { Door } from "./doors";
import { handleOf } from "./security/deviceHandle";
import { createHasher } from "./security/hashing";
import { createLimiter } from "./security/limiter";
import { createWaits } from "./security/waits";
import { textsIn } from "./seed/texts";
import type { Settings } from "./settings";
import { reach } from "./socket/post/gate";
import { approachOf, CONTENT } from "./socket/post/rules";
import { mayUseAccount } from "./store/devices";

const DEEP = `${"[".repeat(7000)}${"]".repeat(7000)}`;
const UNPRINTABLE = '{"toString":1,"valueOf":1,"length":1e9}';
/** Some fields are JSON text themselves. */
const AS_TEXT = JSON.stringify(`{"type":${UNPRINTABLE},"userName":${DEEP}}`);

/** JSON texts, each put in the place of each field in turn. */
const HOSTILE_VALUES = [
  "null",
  "true",
  "-1.5",
  "1e999",
  "9007199254740993",
  '""',
  '"__proto__"',
  String.raw`"\u0000\ud800' OR 1=1 -- ../%"`,
  JSON.stringify("9".repeat(5000)),
  UNPRINTABLE,
  `[${UNPRINTABLE},null]`,
  `{"type":${UNPRINTABLE},"created":${DEEP},"constructor":null}`,
  DEEP,
  AS_TEXT,
  JSON.stringify(`{"type":"selfDestruct","selfDestruct":${UNPRINTABLE}}`),
];

const PART = '--b\r\nContent-Disposition: form-data; name="a"; filename="a"\r\n\r\nGIF89a';
const FORM = "multipart/form-data; boundary=b";

const BROKEN_BODIES: [contentType: string, body: string][] = [
  ["application/json", '{"cut":'],
  ["application/json", '{"__proto__":{"a":1}}'],
  ["application/x-unheard-of", "text"],
  ["text/plain", "text"],
  ["multipart/form-data", PART],
  [FORM, ""],
  [FORM, PART],
  [FORM, "--b\r\nno header\r\n\r\n\r\n--b--"],
  [FORM, `${PART}\r\n${PART}\r\n--b--`],
  [FORM, `${PART.replace('name="a"', 'name="__proto__"')}\r\n--b--`],
  [
    FORM,
    '--b\r\nContent-Disposition: form-data; name="a"\r\nContent-Type: application/json\r\n\r\n{\r\n--b--',
  ],
];

const FOR_ANYBODY = `auth/device transporter/ntksync settings/usercrash maintenance/nmpg crash/jcrash
  crash/ncrash /health /files/:id /invite/:key /group/:key /art/:file /tutorial/:language/:theme/:file
  /faq /privacy-policy /terms /page.css /api / *`;

const FOR_ANY_DEVICE = `${FOR_ANYBODY} numbers numbers/allocate users/releasenum users/register
  users/login users/confirmlogin users/confirmation users/switch users/recoveryopt users/recoveryid
  users/resetpin users/erasures users/lastuse users/retention users/vloginid users/bizlinkinfo users/activity
  users/marketingnum questions
  account/checknum account/validate account/ssquestion account/ssquestionvf account/ssphrase
  usersRecovery/verifypsw usersRecovery/requestcode usersRecovery/validatecode settings/values
  stickers/all stickers/cat stickers/pck stickers/deleted`;

/** All that opens without full standing. Said here a second time, so that no slip opens a door. */
const OPENS_FOR = {
  nobody: FOR_ANYBODY,
  outdated: FOR_ANYBODY,
  device: FOR_ANY_DEVICE,
  blocked: FOR_ANY_DEVICE,
  recovery: `${FOR_ANY_DEVICE} users/changepassword`,
  moved: `${FOR_ANY_DEVICE} users/logoutsync device/checkDeviceChange device/deleteDeviceChange`,
  secondStep: `${FOR_ANY_DEVICE} users users/pmdevice users/updatedevice users/verifypin users/changepin addLog
    users/logoutsync settings/keychange usersRecovery/getcode usersRecovery/verifycm
    device/changedevice device/checkDeviceChange`,
  closed: `${FOR_ANY_DEVICE} users/logoutsync users/deletespam deleteAllMyCallRecord`,
};
type Kind = keyof typeof OPENS_FOR;

/** The doors at which somebody has just typed a secret, and those that set another. */
const FORGIVES = `users/login users/confirmlogin users/confirmation users/verifypin users/resetpin
  users/changepin users/changepassword account/ssphrase account/ssquestionvf usersRecovery/verifypsw`;

/** Hears of each hash as it begins. */
const hashing = vi.hoisted(() => ({ begins() {} }));
vi.mock("node:crypto", async (load) => {
  const crypto = await load<typeof import("node:crypto")>();
  const scrypt = (...told: Parameters<typeof crypto.scrypt>) => {
    hashing.begins();
    crypto.scrypt(...told);
  };
  return { ...crypto, scrypt };
});

const limits: Settings["limits"] = {};
const server = await startTestServer({ limits, limitsOff: "all" });
const { store } = server;
const PIN_PAIR = await pinPair("1234");
const WRONG = "0".repeat(64);
const GUESS = { pin: WRONG, password: WRONG };
/** The digest of a mailed code. */
const MAILED = await createHash("123456");
const SECRETS = ["password", "pin", "reversedPin", "phrase", "answers"] as const;
const KINDS = ["pin", "password", "phrase", "answers"] as const;

afterAll(() => server.stop());

const userToken = ({ number, udid }: Omit<Credentials, "token">) =>
  store.tokens.issue({ kind: "user", account: number, udid });

/** Brings a person who has just signed up into each standing. */
const BECOME: Record<Kind, (person: RawPerson) => unknown> = {
  nobody: (person) => Object.assign(person, { token: "" }),
  outdated: ({ number }) => store.tokens.outdate(number),
  device: async (person) => Object.assign(person, { token: (await openRawDevice(server)).token }),
  blocked: ({ number }) => store.accounts.setBlocked(number, true),
  recovery(person) {
    person.token = store.tokens.issue({
      kind: "recovery",
      account: person.number,
      udid: person.udid,
    });
  },
  moved: ({ number }) => store.devices.makePrimary({ account: number, udid: "another" }),
  secondStep: ({ number: account, udid }) =>
    store.devices.setSecondStepPending({ account, udid }, true),
  closed: ({ number }) => store.closeAccount(number),
};

interface Other {
  number: string;
  loginId?: string;
}

const groupOf = (me: Other, other: Other) => me.number + other.number;

/** What `me` would send about `other`. When no sample fits a new door, add a value here. */
function suggestions(me: RawPerson, other: Other): Suggest {
  const answers = textsIn()
    .questions.slice(0, 3)
    .map((question, at) => ({
      question,
      QId: at + 1,
      answer: "a",
    }));
  const byName: [RegExp, unknown][] = [
    [/^(chat|conversation)Id$/, createChatID(me.number, other.number)],
    [/^groupId$/, groupOf(me, other)],
    [/^(login|new)ID$/i, other.loginId],
    [/^sealedFor$/, store.accounts.find(other.number)?.publicKey],
    [/udid$/i, me.udid],
    [/^code$/i, MAILED],
    [/password/i, me.password],
    [/number|quon|friend|^to$|userId/i, other.number],
  ];
  const any = [
    "1",
    1,
    true,
    me.pin,
    PIN_PAIR,
    "a@example.org",
    "some.name",
    JSON.stringify(answers),
  ];
  return (name) => [
    ...byName.flatMap(([names, value]) => (value && names.test(name) ? [value] : [])),
    ...any,
  ];
}

const shortName = ({ name }: Door) =>
  name.replace(/^\w+ (\/v9\/api\/|\/sticker\/api\/|\/api\/|\/(?=maint))?/, "");

function samplesFor({ name, shape }: Door, suggest: Suggest): unknown[] {
  const inPath = [...name.matchAll(/:(\w+)/g)].map(([, key]) => [key, z.string()]);
  const samples = samplesOf(shape ?? z.object(Object.fromEntries(inPath)), suggest);
  expect(samples, `no suggestion fits ${name}`).not.toEqual([]);
  return samples;
}

/** Samples with the same fields count once: trying every literal that a field allows would add nothing. */
function* spoilt(samples: unknown[]): Generator<string[]> {
  const forms = new Map(samples.toReversed().map((sample) => [String(placesIn(sample)), sample]));
  for (const sample of forms.values()) {
    for (const place of placesIn(sample)) {
      yield HOSTILE_VALUES.map((value) => spoil(sample, place, value));
    }
  }
}

async function twoFriends(): Promise<[RawPerson, RawPerson]> {
  const [ada, bob] = await Promise.all([signUpRaw(server), signUpRaw(server)]);
  store.contacts.befriend(ada.number, bob.number, "Bob");
  store.contacts.befriend(bob.number, ada.number, "Ada");
  store.conversations.open(ada.number, bob.number);
  return [ada, bob];
}

/** A group with both as members, so that events about groups pass the check of rights. */
async function openGroup(ada: RawPerson, bob: RawPerson): Promise<void> {
  const [groupId, socket] = [groupOf(ada, bob), await socketOf(ada)];
  const creation = { type: "CREATE_GROUPV4", groupId, groupName: "Friends" };
  expect(await socket.ask("GROUP_CONFIG", creation)).toMatchObject({ status: "ok" });
  store.groups.setMember(groupId, bob.number, { standing: "joined" });
}

function asUrlPart(value: unknown): string {
  const text = typeof value === "object" ? "{}" : String(value).slice(0, 5000);
  // Made of bytes first, since `encodeURIComponent` throws at a lone surrogate.
  return encodeURIComponent(Buffer.from(text).toString());
}

/** The HTTP status and the answer. A GET carries the fields of `body` in its path and query. */
async function request({ name }: Door, token: string, body: string, type = "application/json") {
  const [method = "", pattern = ""] = name.split(" ");
  const parsed = parseJson(body);
  const fields = isRecord(parsed) ? parsed : {};
  const path = pattern.replace(/^\*/, "/*").replace(/:(\w+)/g, (_, key) => asUrlPart(fields[key]));
  const query = Object.entries(fields).flatMap(([key, value]) =>
    [value].flat().map((item) => `${key}=${asUrlPart(item)}`),
  );
  const hasBody = method !== "GET" && method !== "HEAD";
  const response = await fetch(`${server.url}${path}${hasBody ? "" : `?${query.join("&")}`}`, {
    method,
    headers: { Authorization: `Bearer ${token}`, "Content-Type": type },
    body: hasBody ? body : null,
    redirect: "manual",
    signal: AbortSignal.timeout(PATIENCE),
  });
  return `${response.status} ${await response.text()}`;
}

async function sayAll(route: Door, token: string, texts: string[]): Promise<string[]> {
  const replies: string[] = [];
  for (const text of texts) replies.push(await request(route, token, text));
  return replies;
}

async function socketOf(device: Credentials): Promise<RawSocket> {
  const socket = await openRawSocket(server, device);
  onTestFinished(socket.close);
  return socket;
}

/** Sends JSON texts as an app's encrypted payloads, and gives the answers as text. */
async function speakerFor(device: Credentials) {
  const [socket, codec] = [await socketOf(device), createCodec(device.number)];
  return async ({ name }: Door, json: string) =>
    JSON.stringify(await socket.askBare(name, { ...codec.wrap(json), type: "object" }));
}

describe("hostile input is never a failure and never goes unanswered", () => {
  test.each(server.routes)("at $name", async (route) => {
    const [ada, bob] = await twoFriends();
    const samples = samplesFor(route, suggestions(ada, bob));
    async function attack(body: string, type?: string) {
      const reply = await request(route, ada.token, body, type);
      expect(reply, body.slice(0, 300)).not.toMatch(/^5/);
    }

    await Promise.all(BROKEN_BODIES.map(([type, body]) => attack(body, type)));
    for (const bodies of [...spoilt(samples), samples.map((sample) => JSON.stringify(sample))]) {
      // Some routes end the token that calls them.
      ada.token = userToken(ada);
      await Promise.all(bodies.map((body) => attack(body)));
    }
  });

  test.each(server.socketEvents)("at the event $name", async (event) => {
    const [ada, bob] = await twoFriends();
    addDevice(store, ada.number, "linked");
    // With its own id, Ada's device would sign itself out and end the test.
    const samples = samplesFor(event, suggestions({ ...ada, udid: "another" }, bob));
    const say = await speakerFor(ada);
    await openGroup(ada, bob);

    // What is made of a text often depends on the type beside it.
    const eachWithTexts = samples.map((sample) => [
      JSON.stringify(sample),
      ...placesIn(sample)
        .filter((place) => place.at(-1) === "content")
        .map((place) => spoil(sample, place, AS_TEXT)),
    ]);

    for (const texts of [...eachWithTexts, ...spoilt(samples)]) {
      const replies = await Promise.all(texts.map((text) => say(event, text)));
      const failed = texts.filter((_, at) => replies[at]?.includes("The server failed"));
      expect(failed.map((text) => text.slice(0, 300))).toEqual([]);
    }
    // What the server let through waits for Bob, and must not break his next greeting.
    await (await socketOf(bob)).settle();
  });
});

test("whoever has no account can't fill the database, though he is a new device each time", async () => {
  setLimits({
    ...{ numbersByAddress: 3, reportsByAddress: 3 },
    ...{ wrongSecretsByAddress: 3, wrongSecretsAmongMany: 0 },
  });
  const ada = await signUpRaw(server);
  const tables = store.db.all(
    z.object({ name: z.string() }),
    "SELECT name FROM sqlite_schema WHERE type = 'table'",
  );
  const counts = tables.map(({ name }) => `(SELECT count(*) FROM ${name})`);
  const rows = () =>
    store.db.get(z.object({ sum: z.number() }), `SELECT ${counts.join("+")} AS sum`)?.sum ?? 0;

  const doors = new Set(FOR_ANY_DEVICE.split(/\s+/));
  const greedy: string[] = [];
  for (const route of server.routes.filter((it) => doors.has(shortName(it)))) {
    const before = rows();
    for (let turn = 0; turn < 10; turn++) {
      const { udid, token } = await openRawDevice(server);
      const [sample] = samplesFor(route, suggestions({ ...ada, ...GUESS, udid }, ada));
      await request(route, token, JSON.stringify(sample));
    }
    if (rows() - before > 5) greedy.push(route.name);
  }
  expect(greedy).toEqual([]);
});

describe.each(Object.entries(BECOME))("for a token that is %s", (kind, become) => {
  async function personOfThatKind(): Promise<RawPerson> {
    const person = await signUpRaw(server);
    await become(person);
    return person;
  }

  test("only the routes open that are meant to", async () => {
    const person = await personOfThatKind();
    const opened = new Set<string>();
    for (const route of server.routes) {
      // A body that fits nothing, so that an open door does nothing. Rights come before fields.
      const reply = await request(route, person.token, route.name.startsWith("GET") ? "{}" : "[]");
      if (!/^401|second_step_required|Enter the code/.test(reply)) opened.add(shortName(route));
    }
    const meant = new Map(Object.entries(OPENS_FOR)).get(kind) ?? "";
    expect([...opened].sort()).toEqual(meant.split(/\s+/).sort());
  });

  // A closed account still takes its leave of its friends.
  if (kind === "closed") return;

  test("no event is served", async () => {
    const [person, bob] = [await personOfThatKind(), await signUpRaw(server)];
    const socket = await socketOf(person);
    const replies: unknown[] = [];
    for (const event of server.socketEvents) {
      const [sample] = samplesFor(event, suggestions(person, bob));
      // Most kinds are never answered, which is as good as a refusal.
      void socket.ask(event.name, sample).then(
        (reply) => replies.push([event.name, reply]),
        () => {},
      );
    }
    // Once a later connection has been greeted, the server has served all events before it.
    await (await socketOf(bob)).settle();
    const refusal = /second_step_required|Enter the code|not_allowed|You may not/;
    expect(replies.filter((reply) => !refusal.test(JSON.stringify(reply)))).toEqual([]);
  });
});

test("whatever changes a setting has the account's other devices ask for it", async () => {
  const tell = vi.fn();
  server.events.on("recordChanged", tell);
  onTestFinished(() => void server.events.off("recordChanged", tell));
  // A new password ends the others' tokens, and they ask once they have another.
  const routes = server.routes.filter(({ name }) => !/deactive|changepassword/.test(name));
  const untold: string[] = [];
  for (const route of routes) {
    const ada = await signUpRaw(server);
    const settings = () => {
      const profile = recordFrom(store.accounts.get(ada.number).profile);
      return Object.values(FOLLOWED).map(({ from }) => profile[from]);
    };
    for (const sample of samplesFor(route, suggestions(ada, ada))) {
      const before = settings();
      tell.mockClear();
      await request(route, ada.token, JSON.stringify(sample));
      const isTold = tell.mock.calls.length > 0 || isDeepStrictEqual(settings(), before);
      if (!isTold) untold.push(route.name);
    }
  }
  expect(untold).toEqual([]);
});

test("no route asks the database once for each friend, while everybody waits", async () => {
  const [ada, bob] = await twoFriends();
  const friends = Array.from({ length: 100 }, (_, index) => String(400_000_000 + index));
  for (const friend of friends) {
    store.accounts.create(friend, "key", { userName: "Friend" });
    store.contacts.befriend(friend, ada.number, "Ada");
    store.contacts.befriend(ada.number, friend, "Friend");
    store.contacts.block(ada.number, friend);
  }
  const read = vi.spyOn(store.db, "get");
  onTestFinished(() => read.mockRestore());
  const walking: string[] = [];
  for (const route of server.routes.filter(({ name }) => name.startsWith("GET"))) {
    read.mockClear();
    const [sample] = samplesFor(route, suggestions(ada, bob));
    // From here on the server remembers no account.
    store.accounts.update(bob.number, { userName: route.name });
    await request(route, ada.token, JSON.stringify(sample));
    if (read.mock.calls.length >= friends.length) walking.push(route.name);
  }
  expect(walking).toEqual([]);
});

test("over the connection that stood when it was closed, an account only says goodbye", async () => {
  const [ada, bob] = await twoFriends();
  const [leaver, friend] = [await socketOf(ada), await socketOf(bob)];
  await openGroup(ada, bob);
  await friend.settle();
  const before = friend.heard.length;
  store.closeAccount(ada.number);

  // With its own id, Ada's device would sign itself out and end the test.
  const suggest = suggestions({ ...ada, udid: "another" }, bob);
  for (const event of server.socketEvents) {
    for (const sample of samplesFor(event, suggest)) leaver.tell(event.name, sample);
  }
  await leaver.settle();
  await friend.settle();
  const heard = friend.heard.slice(before).map(({ payload }) => payload);
  expect(heard).toMatchObject([
    { message: { type: "deleteMessages" } },
    { message: { type: "conversationDeleted" } },
    { type: "DELETEFOREVEYONE" },
    { type: "ACCOUNT_DELETED" },
  ]);
});

describe("whoever holds somebody's phone, or has stolen its token,", () => {
  const hasher = createHasher(4, createLimiter({ limits: {}, limitsOff: "all" }));
  const hashOf = (secret: string) =>
    hasher.hash({ account: "", address: "", waits: createWaits() }, secret);

  /** With every kind of secret, each of which `suggestions` knows. */
  async function ownerOfSecrets(): Promise<RawPerson> {
    const ada = await signUpRaw(server);
    const answers = JSON.stringify([1, 2, 3].map((id) => [id, "a"]));
    const hashes = { phrase: await hashOf("1"), answers: await hashOf(answers) };
    store.secrets.save(ada.number, hashes);
    return ada;
  }

  function miss({ number: account, udid }: RawPerson, times: number): void {
    for (const kind of KINDS) {
      for (let miss = 0; miss < times; miss++) {
        store.secrets.addWrongAttempt({ account, udid }, kind);
      }
    }
  }

  const missesOf = ({ number: account, udid }: RawPerson) =>
    KINDS.map((kind) => store.secrets.wrongAttemptsBy({ account, udid }, kind)?.count ?? 0);

  /** Of an account's own doors, those that leave it open. */
  const doors = server.routes.filter(({ name }) => !/deactive|logoutsync/.test(name));

  const textsFor = (route: Door, ada: RawPerson, secrets: Partial<RawPerson> = {}) =>
    samplesFor(route, suggestions({ ...ada, ...secrets }, ada)).map((it) => JSON.stringify(it));

  const deviceDoors = new Set(FOR_ANY_DEVICE.split(/\s+/));
  /** As the phone itself would say it. */
  function sayOnPhone(route: Door, phone: RawPerson, texts: string[]): Promise<string[]> {
    const isOpen = deviceDoors.has(shortName(route));
    return sayAll(route, isOpen ? store.tokens.issueToDevice(phone.udid) : phone.token, texts);
  }

  test("is forgiven no guess by what that phone sends by itself", async () => {
    const forgiving = new Set<string>();
    for (const route of doors) {
      const ada = await ownerOfSecrets();
      miss(ada, 2);
      await sayOnPhone(route, ada, textsFor(route, ada));
      if (missesOf(ada).some((count) => count < 2)) forgiving.add(shortName(route));
    }
    expect([...forgiving].sort()).toEqual(FORGIVES.split(/\s+/).sort());
  });

  test("learns nothing of a secret at any door once it is locked", async () => {
    const anybody = await signUpRaw(server);
    const judging = doors.filter((route) =>
      String(textsFor(route, anybody, GUESS)).includes(WRONG),
    );
    expect(judging.length).toBeGreaterThan(15);
    for (const route of judging) {
      const [ada, eve] = [await ownerOfSecrets(), await ownerOfSecrets()];
      for (const person of [ada, eve]) miss(person, 5);
      const right = await sayOnPhone(route, ada, textsFor(route, ada));
      const wrong = await sayOnPhone(route, eve, textsFor(route, eve, GUESS));
      const told = (replies: string[]) => replies.map((reply) => reply.replace(/\d+/g, "0"));
      expect.soft(told(right), route.name).toEqual(told(wrong));
    }
  });

  /** A phone that has signed in minutes ago has just shown the password. */
  const ageTokens = () => store.db.run("UPDATE tokens SET expiresAt = expiresAt - 3600000");

  /** What somebody may send who doesn't know the password. */
  function unprovenTexts(route: Door, ada: RawPerson, other: Other): Set<string> {
    const suggest = suggestions({ ...ada, ...GUESS, udid: "another" }, other);
    const texts = samplesFor(route, suggest).map((it) => JSON.stringify(it));
    const unproven = texts.map((text) => text.replace(/"CurrentPassword":"\w+",?/, ""));
    // What is refused among others may be taken alone.
    const fields = texts.flatMap((text) => Object.entries(recordFrom(parseJson(text))));
    const alone = fields.map(([name, value]) => JSON.stringify({ [name]: value }));
    return new Set([...texts, ...unproven, ...alone]);
  }

  test("opens no way into the account with the token alone, closes none, takes neither key nor backup, and has nothing erased", async () => {
    const code = { email: "eve@example.org", hash: await hashOf(MAILED) };
    for (const route of server.routes.filter(({ name }) => !name.includes("logoutsync"))) {
      const ada = await signUpRaw(server);
      const device = { account: ada.number, udid: ada.udid };
      for (const purpose of ["recoveryEmail", "twoStepEmail"] as const) {
        store.secrets.saveCode(device, purpose, code);
      }
      store.accounts.update(ada.number, { twoStepEmail: "ada@example.org" });
      store.backups.save(ada.number, { isEnabled: true, cloudPassword: "a key under the PIN" });
      store.backups.snapshotStored(ada.number, { deviceName: "", deviceUdid: ada.udid });
      // Her last phone may still have chats that the next one never got.
      const last = { account: ada.number, udid: "another" };
      store.devices.setRole(last, "replaced");
      // Whoever knew its name could remove it.
      const laptop = addDevice(store, ada.number, "linked").udid;
      const waysIn = () => {
        const { profile, publicKey, state } = store.accounts.get(ada.number);
        const { recoveryEmail, twoStepEmail, stealthWipeout, askPassKey, isReversePinEnabled } =
          profile;
        const { isPurge, purge, isSelfDestruct, selfDestruct, isEnticeKey, enticeKey } = profile;
        const isOrdered = store.devices.find(last)?.clearData === true;
        const erasing = { isPurge, purge, isSelfDestruct, selfDestruct, stealthWipeout, isOrdered };
        const locks = { askPassKey, isEnticeKey, enticeKey, isReversePinEnabled };
        const hashes = SECRETS.map((kind) => store.secrets.hashOf(ada.number, kind));
        const linked = store.devices.linkedTo(ada.number).length;
        const { cloudPassword, recoveryPhrase, isEnabled, vemmoEnabled } =
          store.backups.find(ada.number) ?? {};
        const backup = { cloudPassword, recoveryPhrase, isEnabled, vemmoEnabled };
        const ways = { recoveryEmail, twoStepEmail, hashes, linked, publicKey, state, backup };
        return { ...ways, erasing, locks };
      };
      ageTokens();
      const before = waysIn();
      for (const text of unprovenTexts(route, ada, ada)) {
        const reply = await request(route, ada.token, text);
        // A switch is tried both ways, and the last may be how it stood.
        expect.soft(waysIn(), route.name).toEqual(before);
        // Any of them would bring him further: with the last he could write over the backup.
        const names = [ada.udid, laptop, handleOf(laptop)];
        for (const secret of ["a key under the PIN", ...names, "secretAccessKey"]) {
          expect.soft(reply, route.name).not.toContain(secret);
        }
      }
    }
  });

  test.each<[string, (ada: RawPerson) => unknown]>([
    ["another phone takes the account over", BECOME.moved],
    ["its owner changes the PIN elsewhere", BECOME.outdated],
  ])("changes nothing any more once %s, though he had begun before", async (_, interrupt) => {
    onTestFinished(() => {
      hashing.begins = () => {};
    });
    const stateOf = ({ number }: RawPerson) => ({
      account: store.accounts.get(number),
      hashes: SECRETS.map((kind) => store.secrets.hashOf(number, kind)),
      devices: store.devices
        .all(number)
        .map((it) => [it.udid, it.role, it.clearData, it.secondStepPending]),
      backup: store.backups.find(number),
    });
    const changing = new Set<string>();

    /** Interrupts as that hash begins, and says how many there were. */
    async function tryWith(route: Door, index: number, interruptedAt: number): Promise<number> {
      const ada = await ownerOfSecrets();
      const device = { account: ada.number, udid: ada.udid };
      const code = { email: "new@example.org", hash: await hashOf(MAILED) };
      for (const purpose of ["recoveryEmail", "twoStepEmail"] as const) {
        store.secrets.saveCode(device, purpose, code);
      }
      store.secrets.saveCode(device, "secondStep", { ...code, email: "ada@example.org" });
      // Only who owes a code has a use for this door.
      if (route.name.endsWith("verifycm")) BECOME.secondStep(ada);
      store.accounts.update(ada.number, { twoStepEmail: "ada@example.org" });
      store.backups.save(ada.number, { cloudPassword: "a key under the PIN" });
      store.devices.setRole({ account: ada.number, udid: "her last phone" }, "replaced");
      let hashes = 0;
      let before: ReturnType<typeof stateOf> | undefined;
      hashing.begins = () => {
        hashes += 1;
        if (hashes !== interruptedAt) return;
        interrupt(ada);
        before = stateOf(ada);
      };
      const text = textsFor(route, ada, { udid: "her last phone" })[index] ?? "";
      await request(route, ada.token, text);
      hashing.begins = () => {};
      if (before && !isDeepStrictEqual(stateOf(ada), before)) changing.add(shortName(route));
      return hashes;
    }

    const anybody = await ownerOfSecrets();
    for (const route of server.routes.filter((it) => !deviceDoors.has(shortName(it)))) {
      const forms = textsFor(route, anybody).map((text) => String(placesIn(parseJson(text))));
      for (const index of new Set(forms.map((form) => forms.indexOf(form)))) {
        for (let at = 1; at <= (await tryWith(route, index, at)); at++);
      }
    }
    expect([...changing]).toEqual([]);
  });

  test("keeps no friend's words from her, neither what waits nor what is still to come", async () => {
    for (const route of server.routes) {
      const [ada, bob] = await twoFriends();
      const friendsOnly = { allowMessages: "FRIENDS", allowVoiceNotes: "FRIENDS" } as const;
      store.accounts.update(ada.number, friendsOnly);
      const device = { account: ada.number, udid: ada.udid };
      const name = { sender: bob.number, conversationId: groupOf(ada, bob), created: "1" };
      store.inbox.put(device, { ...name, kind: "message text", body: {} });
      store.inbox.markHandedOver(device);
      const from = { account: bob.number, address: "" };
      const hers = () => [
        store.inbox.countFor(device),
        ...[...new Set(CONTENT.map(approachOf))].map(
          (approach) => reach(store, from, ada.number, approach)?.closeness,
        ),
      ];
      ageTokens();
      const before = hers();
      for (const text of unprovenTexts(route, ada, bob)) {
        await request(route, ada.token, text);
        expect.soft(hers(), route.name).toEqual(before);
      }
    }
  });

  test("wins no token with a stolen one that speaks for its phone in the name of another account", async () => {
    const eve = await ownerOfSecrets();
    for (const route of doors) {
      const ada = await signUpRaw(server);
      await sayAll(route, ada.token, textsFor(route, eve));
      const won = "SELECT 1 FROM tokens WHERE udid = ? AND kind <> 'device' AND account <> ?";
      expect.soft(store.db.has(won, ada.udid, ada.number), route.name).toBe(false);
    }
  });
});

describe("whoever has the password and not the PIN,", () => {
  /** Each has stored the password, but for the first. */
  const DEVICES: Record<string, (ada: RawPerson, udid: string) => unknown> = {
    "on a device of his own": () => {},
    "on a phone that another has replaced": ({ number: account }, udid) =>
      store.devices.setRole({ account, udid }, "replaced"),
    async "on a laptop that was linked once"(ada, udid) {
      await ada.change("POST users/device", { deviceUdid: udid });
      await ada.read("POST users/rmdevice", { Key: udid });
    },
  };

  async function attack(route: Door, leave: (typeof DEVICES)[string], twoStepEmail: string) {
    const [ada, thief] = [await signUpRaw(server), await openRawDevice(server)];
    const { number: account } = ada;
    await leave(ada, thief.udid);
    store.accounts.update(account, { isPsdChange: true, twoStepEmail });
    // Whoever holds her phone can sign it out.
    store.devices.setSignedIn({ account, udid: ada.udid }, false);
    const secrets = () => SECRETS.map((kind) => store.secrets.hashOf(account, kind));
    const before = secrets();
    const suggest = suggestions({ ...ada, pin: WRONG, udid: thief.udid }, ada);
    const withProof: Suggest = (name) => (name === "RecoveryMeta" ? [ada.password] : suggest(name));
    for (const sample of samplesFor(route, withProof)) {
      await request(route, thief.token, JSON.stringify(sample));
    }
    const isIn = mayUseAccount(store.devices.find({ account, udid: thief.udid }));
    const isOut = store.devices.primaryOf(account)?.udid !== ada.udid;
    expect.soft({ isIn, isOut, secrets: secrets() }, route.name).toEqual({
      isIn: false,
      isOut: false,
      secrets: before,
    });
  }

  test.each(Object.entries(DEVICES))("gets in nowhere %s", async (_, leave) => {
    for (const route of server.routes) {
      await attack(route, leave, "ada@example.org");
      // A chosen password stands for a forgotten PIN. Two-step verification is what keeps a thief from that.
      if (!route.name.endsWith("resetpin")) await attack(route, leave, "");
    }
  });
});

function setLimits(limited: Settings["limits"]): void {
  Object.assign(limits, limited);
  onTestFinished(() => {
    for (const name of Object.keys(limited)) delete limits[name as keyof typeof limited];
  });
}

test("past the limit on lookups, no door tells an account from a number that nobody has", async () => {
  const stranger = { number: (await signUpRaw(server)).number, loginId: "a.stranger" };
  const nobody = { number: "100000009", loginId: "a.nobody.x" };
  store.accounts.setLoginId(stranger.number, stranger.loginId);
  setLimits({ missedLookupsByAddress: 0, missedLookupsAmongMany: 0 });

  async function learn(door: Door, other: Required<Other>): Promise<string[]> {
    const eve = await signUpRaw(server);
    const isRoute = server.routes.includes(door);
    const say = isRoute
      ? (_: Door, text: string) => request(door, eve.token, text)
      : await speakerFor(eve);
    const replies: string[] = [];
    for (const sample of samplesFor(door, suggestions(eve, other))) {
      const reply = await say(door, JSON.stringify(sample));
      // What it keeps, another door may show.
      const kept = [store.contacts.keptBy(eve.number), store.conversations.idsOf(eve.number)];
      // Keys and numbers are never the same twice.
      const answer = reply.replace(/[\w+/]{60,}=*/g, "").replace(/\d+/g, "0");
      replies.push(`${answer}, ${kept.flat().length} kept`);
    }
    return replies;
  }

  const anybody = await signUpRaw(server);
  const namesSomebody = (door: Door) =>
    /100000009|a\.nobody/.test(JSON.stringify(samplesFor(door, suggestions(anybody, nobody))));
  const doors = [...server.routes, ...server.socketEvents].filter(namesSomebody);
  expect(doors.length).toBeGreaterThan(40);
  for (const door of doors) {
    expect.soft(await learn(door, stranger), door.name).toEqual(await learn(door, nobody));
  }
});

test("nor does a door without a token, to whoever makes up a new device for each question", async () => {
  setLimits({ missedLookupsByAddress: 0, missedLookupsAmongMany: 2 });
  const [eve, stranger] = [await signUpRaw(server), await signUpRaw(server)];
  const nobody = { number: "100000009" };
  let questions = 0;
  function textsAbout(other: Other, route: Door): string[] {
    const me = { ...eve, udid: `made up ${questions++}` };
    return samplesFor(route, suggestions(me, other)).map((it) => JSON.stringify(it));
  }
  const isOpen = (route: Door) => FOR_ANYBODY.split(/\s+/).includes(shortName(route));
  const namesSomebody = (route: Door) => String(textsAbout(nobody, route)).includes(nobody.number);
  for (const route of server.routes.filter((it) => isOpen(it) && namesSomebody(it))) {
    const ask = (other: Other) => sayAll(route, "", textsAbout(other, route));
    for (let misses = 0; misses < 3; misses++) await ask(nobody);
    expect.soft(await ask(stranger), route.name).toEqual(await ask(nobody));
  }
});
