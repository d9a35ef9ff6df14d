import { LIMITS } from "@server/limits";
import { openGroupKeys } from "@server/security/groupKeys";
import { readSettings } from "@server/settings";
import { startTestServer, type TestServer } from "@testing/network/server";
import { type RawPerson, signUpRaw } from "@testing/raw/rawApi";
import { openRawSocket, type RawSocket, rawEnvelope } from "@testing/raw/rawSocket";
import { samplesOf } from "@testing/samples";
import { expect, onTestFinished, test } from "vitest";
import { delay } from "@/core/async/deadline";
import { createChatID } from "@/wire/chatId";

/** Of messages, and of posts in groups. */
const WAITING = 10_000;
/** In milliseconds of this process's work, so that a busy machine is no fault of the server's. */
const LONGEST_WAIT = 1000;
/** For this long, the attacker does all he can. */
const ATTACK = 5000;

const numberOf = (index: number) => String(300_000_000 + index);
const groupOf = (owner: number, index: number) => String(1_700_000_000_000 + owner * 1000 + index);

function workSince(before: NodeJS.CpuUsage): number {
  const { user, system } = process.cpuUsage(before);
  return (user + system) / 1000;
}

async function openServer(settings = {}): Promise<TestServer> {
  const server = await startTestServer(settings);
  onTestFinished(() => server.stop());
  return server;
}

/** Two friends, who have nothing to do with the others. Writing faster, they would wait for a share of their own. */
async function measureFriends(server: TestServer) {
  const [ada, bob] = [await signUpRaw(server, "Ada"), await signUpRaw(server, "Bob")];
  server.store.contacts.befriend(ada.number, bob.number, "Bob");
  server.store.contacts.befriend(bob.number, ada.number, "Ada");
  const [sender, receiver] = [await openRawSocket(server, ada), await openRawSocket(server, bob)];
  await Promise.all([sender.settle(), receiver.settle()]);
  let longest = 0;
  let isOver = false;

  async function converse(): Promise<void> {
    for (let created = 1; !isOver; created++) {
      const before = process.cpuUsage();
      const arrival = new Promise((resolve) => receiver.socket.once("chatConfig", resolve));
      sender.tell("chatConfig", rawEnvelope(ada.number, bob.number, { created: String(created) }));
      await arrival;
      longest = Math.max(longest, workSince(before));
      await delay(100);
    }
  }
  const conversation = converse();

  return {
    /** The longest that a message has taken since the last question. */
    longestWait(): number {
      const wait = longest;
      longest = 0;
      return wait;
    },
    async end(): Promise<void> {
      isOver = true;
      await conversation;
      for (const { close } of [sender, receiver]) close();
    },
  };
}

/** As many friends, chats and full groups as one may have, and much that waits. */
function giveMuch({ store, dataFolder }: TestServer, { number, udid }: RawPerson): void {
  const friends = Array.from({ length: LIMITS.contacts.most }, (_, index) => numberOf(index));
  const keys = openGroupKeys({ ...readSettings({}), dataFolder }, store).create();
  const device = { account: number, udid };
  store.transaction(() => {
    for (const friend of friends) {
      store.accounts.create(friend, "key", { userName: "Friend" });
      store.contacts.befriend(number, friend, "Friend");
      store.contacts.befriend(friend, number, "Friend");
      store.conversations.open(number, friend);
    }
    for (let index = 0; index < LIMITS.groupsListed.most; index++) {
      const id = groupOf(0, index);
      store.groups.create({ id, creator: number, ...keys }, { groupName: "Crowd" });
      store.groups.setMember(id, number, { standing: "joined", joinedAt: 1, isAdmin: true });
      store.db.run(
        `INSERT INTO groupMembers (groupId, account, standing, joinedAt)
         SELECT ?, other, 'joined', 1 FROM contacts WHERE owner = ? LIMIT ? OFFSET ?`,
        ...[id, number, LIMITS.groupMembers.most - 1, index * 9],
      );
    }
    for (let index = 0; index < WAITING; index++) {
      const sender = friends[index % friends.length] ?? "";
      const created = String(1_700_000_000_000 + index);
      const { conversationId, message } = rawEnvelope(sender, number, { created });
      const item = { sender, conversationId, created, kind: "message text", body: message };
      store.inbox.put(device, item);
      const post = { created, type: "text", addedTime: "", file: null, body: message };
      const groupId = groupOf(0, index % LIMITS.groupsListed.most);
      const id = store.groupPosts.put({ ...post, groupId, sender: number });
      store.groupPosts.address(id, [number], { account: "", udid: "" });
    }
  });
}

/** Resolves once it has been greeted. It reads nothing, since that would be work of this process too. */
async function connect(
  { url }: TestServer,
  person: RawPerson,
  handshake: object = {},
  address = "",
): Promise<RawSocket> {
  const options = address ? { extraHeaders: { "X-Forwarded-For": address } } : {};
  const connection = await openRawSocket({ url }, person, handshake, options);
  connection.socket.offAny();
  await new Promise((resolve) => connection.socket.once("GET_ALL_GROUP_MESSAGES", resolve));
  return connection;
}

test("whoever has the most of everything holds nobody up, whatever he does", async () => {
  const server = await openServer({ limitsOff: "all" });
  const eve = await signUpRaw(server, "Eve");
  giveMuch(server, eve);
  const friends = await measureFriends(server);
  const waits = new Map<string, number>();

  for (const isNewUserLoggedIn of [false, true]) {
    (await connect(server, eve, { isNewUserLoggedIn, heldEntries: "" })).close();
    waits.set(isNewUserLoggedIn ? "signing in" : "connecting", friends.longestWait());
  }

  const friend = numberOf(0);
  const suggestions: [RegExp, unknown][] = [
    [/^(chat|conversation)Id$/, createChatID(eve.number, friend)],
    [/^groupId$/, groupOf(0, 0)],
    [/^friends$|^userNumbers$/, Array.from({ length: 5000 }, (_, index) => numberOf(index)).join()],
    [/number|friend|^to$|userId/i, friend],
    [/^created$/, String(Date.now())],
    [/^sealedFor$/, server.store.accounts.get(friend).publicKey],
  ];
  const suggest = (name: string) => [
    ...suggestions.flatMap(([names, value]) => (names.test(name) ? [value] : [])),
    ...["1", 1, true],
  ];
  const socket = await connect(server, eve, { heldEntries: "" });
  // What takes everything away comes last.
  const isWipe = ({ name }: { name: string }) => name.includes("REVERSE_PIN");
  const events = server.socketEvents.toSorted((one, other) => +isWipe(one) - +isWipe(other));
  friends.longestWait();
  for (const { name, shape } of events) {
    for (const sample of shape ? samplesOf(shape, suggest) : []) await socket.ask(name, sample);
    waits.set(name, friends.longestWait());
  }
  await friends.end();
  socket.close();
  expect([...waits].filter(([, wait]) => wait > LONGEST_WAIT)).toEqual([]);
}, 300_000);

test("twenty accounts of one network don't keep a friend's message from arriving", async () => {
  const server = await openServer({ limitsOff: null });
  const { store } = server;
  const friends = await measureFriends(server);
  const crowd = await Promise.all(
    Array.from({ length: 20 }, async (_, index) => {
      const address = `2001:db8:1:${index}00::1`;
      return { address, person: await signUpRaw({ url: server.url, address }) };
    }),
  );
  const keys = openGroupKeys(
    { ...readSettings({}), dataFolder: server.dataFolder },
    store,
  ).create();
  store.transaction(() => {
    for (const [owner, { person }] of crowd.entries()) {
      for (let index = 0; index < LIMITS.groups.most; index++) {
        const id = groupOf(owner, index);
        store.groups.create({ id, creator: person.number, ...keys }, { groupName: "Crowd" });
        for (const { person: member } of crowd) {
          store.groups.setMember(id, member.number, { standing: "joined", joinedAt: 1 });
        }
      }
    }
  });

  friends.longestWait();
  const sockets = await Promise.all(
    crowd.map(({ person, address }) => connect(server, person, {}, address)),
  );
  const end = performance.now() + ATTACK;
  while (performance.now() < end) {
    for (const { tell } of sockets) tell("ALL_GROUPS_KEY_CHANGEDV3");
    await delay(100);
  }
  expect(friends.longestWait()).toBeLessThan(LONGEST_WAIT);
  for (const { close } of sockets) close();
  await friends.end();
}, 120_000);
