// The server under attack, in a process of its own: <data folder>
import { statSync } from "node:fs";
import { join } from "node:path";
import { LIMITS } from "@server/limits";
import { openGroupKeys } from "@server/security/groupKeys";
import { type RunningServer, startServer } from "@server/server";
import { readSettings } from "@server/settings";
import { DATABASE_FILE } from "@server/store";
import { type Stretch, stretches } from "@server/stretches";
import { addDevice, type Credentials, rawEnvelope } from "@testing/raw/rawSocket";
import { samplesOf } from "@testing/samples";
import { z } from "zod";
import { createChatID } from "@/wire/chatId";
import type { Attacker, Health, Question, State } from "./messages";

const ATTACKERS = 20;
const BYSTANDERS = 5000;
/** Of messages, for each attacker. */
const WAITING = 2000;
const LONGEST_KEPT = 5;
/** A wipe, or the end of a session, would also be the end of the attack. */
const ENDS_ATTACK = /REVERSE_PIN|logout|deactive|DELETE_ACCOUNT/i;

const [folder = ""] = process.argv.slice(2);
const settings = {
  ...readSettings({
    YARVO_PORT: "0",
    YARVO_SITE: "none",
    YARVO_DATA: folder,
    YARVO_TRUSTED_PROXIES: "loopback",
    // So as not to fill the disk of whoever runs this.
    YARVO_LIMIT_FILE_BYTES_IN_ALL: "1G",
    YARVO_LIMIT_BACKUP_BYTES_IN_ALL: "1G",
  }),
  // Every mail that wasn't sent has its line.
  log: (line: string) => void (line.includes("YARVO_LIMIT") && console.log(line)),
};

const attackerNumber = (index: number) => String(200_000_000 + index);
const bystander = (index: number) => String(300_000_000 + index);
const groupOf = (index: number) => String(1_700_000_000_000 + index);
const attackers = Array.from({ length: ATTACKERS }, (_, index) => attackerNumber(index));

/** As many friends, chats and full groups as each may have. */
function seed({ store }: RunningServer): void {
  const keys = openGroupKeys(settings, store).create();
  const bystanders = Array.from({ length: BYSTANDERS }, (_, index) => bystander(index));
  const groups = Array.from({ length: LIMITS.groupsListed.most }, (_, index) => groupOf(index));
  for (const number of [...bystanders, ...attackers]) {
    store.accounts.create(number, "key", { userName: "Somebody" });
  }
  for (const id of groups) {
    store.groups.create({ id, creator: attackerNumber(0), ...keys }, { groupName: "Crowd" });
    for (const number of attackers) {
      store.groups.setMember(id, number, { standing: "joined", joinedAt: 1, isAdmin: true });
    }
    store.db.run(
      `INSERT INTO groupMembers (groupId, account, standing, joinedAt)
       SELECT ?, number, 'joined', 1 FROM accounts WHERE number BETWEEN ? AND ? LIMIT ?`,
      ...[id, bystander(0), bystander(BYSTANDERS)],
      LIMITS.groupMembers.most - ATTACKERS,
    );
  }
  for (const number of attackers) {
    for (const friend of bystanders) {
      store.contacts.befriend(number, friend, "Friend");
      store.contacts.befriend(friend, number, "Friend");
      store.conversations.open(number, friend);
    }
  }
}

function suggestionsFor(number: string, udid: string) {
  const friend = bystander(0);
  const byName: [RegExp, unknown][] = [
    [/^(chat|conversation)Id$/, createChatID(number, friend)],
    [/^groupId$/, groupOf(0)],
    [
      /^friends$|^userNumbers$/,
      Array.from({ length: BYSTANDERS }, (_, at) => bystander(at)).join(),
    ],
    [/udid$/i, `${udid}-other`],
    [/number|quon|friend|^to$|userId/i, friend],
    [/^created$/, String(Date.now())],
  ];
  return (name: string) => [
    ...byName.flatMap(([names, value]) => (names.test(name) ? [value] : [])),
    ...["1", 1, true, "0".repeat(64), "a@example.org", "some.name"],
  ];
}

function arm({ store, routes, socketEvents }: RunningServer, index: number): Attacker {
  const device = addDevice(store, attackerNumber(index), "primary");
  const { number, udid } = device;
  for (let at = 0; at < WAITING; at++) {
    const sender = bystander(at);
    const created = String(1_700_000_000_000 + at);
    const { conversationId, message: body } = rawEnvelope(sender, number, { created });
    const item = { sender, conversationId, created, kind: "message text", body };
    store.inbox.put({ account: number, udid }, item);
  }
  const suggest = suggestionsFor(number, udid);
  const events = socketEvents.map(({ name, shape }) => ({
    name,
    samples: shape ? samplesOf(shape, suggest) : [undefined],
  }));
  const requests = routes.map(({ name, shape }) => {
    const [method = "", path = ""] = name.split(" ");
    const samples = samplesOf(shape ?? z.object({}), suggest);
    return { method, path: path.replace(/:\w+/g, "1"), samples };
  });
  return {
    ...device,
    // All in one /48, each in a home of its own.
    address: `2001:db8:1:${index}00::1`,
    events: events.filter(({ name, samples }) => !ENDS_ATTACK.test(name) && samples.length > 0),
    requests: requests.filter(({ path, samples }) => !ENDS_ATTACK.test(path) && samples.length > 0),
  };
}

function befriendedPair({ store }: RunningServer): State["friends"] {
  const [ada, bob] = ["400000001", "400000002"];
  for (const number of [ada, bob]) store.accounts.create(number, "key", { userName: "Friend" });
  store.contacts.befriend(ada, bob, "Bob");
  store.contacts.befriend(bob, ada, "Ada");
  return [addDevice(store, ada, "primary"), addDevice(store, bob, "primary")];
}

async function prepare() {
  const server = await startServer(settings);
  const state = server.store.transaction((): State => {
    seed(server);
    return {
      url: server.url,
      friends: befriendedPair(server),
      attackers: attackers.map((_, index) => arm(server, index)),
    };
  });
  return { server, state };
}

let longest: Stretch[] = [];
stretches.subscribe((message) => {
  const stretch = message as Stretch;
  if (stretch.ms <= (longest.at(-1)?.ms ?? 0) && longest.length >= LONGEST_KEPT) return;
  longest = [...longest, stretch].sort((a, b) => b.ms - a.ms).slice(0, LONGEST_KEPT);
});

function health(): Health {
  const { user, system } = process.cpuUsage();
  const sizeOf = (name: string) => statSync(join(folder, name)).size / 1024 ** 2;
  const answer = {
    longest,
    workMs: (user + system) / 1000,
    megabytes: process.memoryUsage().rss / 1024 ** 2,
    databaseMegabytes: sizeOf(DATABASE_FILE) + sizeOf(`${DATABASE_FILE}-wal`),
  };
  longest = [];
  return answer;
}

/** Much of what an attacker does ends his own session. */
function signInAgain({ store }: RunningServer, { number, udid }: Credentials): Credentials {
  const device = { account: number, udid };
  return store.transaction(() => {
    store.devices.setRole(device, "primary");
    store.devices.setSignedIn(device, true);
    return { number, udid, token: store.tokens.issue({ kind: "user", ...device }) };
  });
}

const prepared = prepare();
process.on("disconnect", () => process.exit());
process.on("SIGTERM", async () => {
  await (await prepared).server.stop();
  process.exit();
});
process.on("message", async (question: Question) => {
  const { server, state } = await prepared;
  if (question === "state") process.send?.(state);
  else if (question === "health") process.send?.(health());
  else process.send?.(signInAgain(server, question.signInAgain));
});
