import { type ChildProcess, fork } from "node:child_process";
import { once } from "node:events";
import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { openStore } from "@server/store";
import {
  addDevice,
  type Credentials,
  openRawSocket,
  type RawSocket,
  rawEnvelope,
} from "@testing/rawSocket";
import { isAccepted } from "@/wire/socket/replies";
import type { Figure } from "../figure";
import type { Report } from "./messages.relay.server";

const CLIENTS = 500;
const WARM_UP_MESSAGES = 4;
const MESSAGES_EACH = 40;
/** The ciphertext of a short sentence. */
const CONTENT = "x".repeat(120);
const MEMORY_GOAL = 300;

const numberOf = (index: number) => String(200_000_000 + index);
const partnerOf = (index: number) => numberOf(index ^ 1);

/** Pairs of friends, written straight into the store: signing up is slow on purpose. */
function seed(folder: string): Credentials[] {
  const store = openStore(folder);
  const people = store.transaction(() => {
    const numbers = Array.from({ length: CLIENTS }, (_, index) => numberOf(index));
    for (const number of numbers) store.accounts.create(number, "key", {});
    return numbers.map((number, index) => {
      store.contacts.befriend(number, partnerOf(index), "Friend");
      return addDevice(store, number, "primary");
    });
  });
  store.close();
  return people;
}

async function reportOf(server: ChildProcess): Promise<Report> {
  server.send("report");
  const [report] = await once(server, "message", { signal: AbortSignal.timeout(60_000) });
  return report;
}

/** All at once, each waiting for its acknowledgement before it sends the next. */
async function converse(clients: RawSocket[], first: number, count: number): Promise<void> {
  await Promise.all(
    clients.map(async (client, index) => {
      for (let sent = first; sent < first + count; sent++) {
        const fields = { created: String(1_800_000_000_000 + sent), content: CONTENT };
        const envelope = rawEnvelope(numberOf(index), partnerOf(index), fields);
        if (!isAccepted(await client.ask("chatConfig", envelope))) throw new Error("Refused");
      }
    }),
  );
  await Promise.all(clients.map((client) => client.settle()));
  if (clients.some((client) => client.payloadsOf("chatConfig").length !== first + count)) {
    throw new Error("Not every message arrived exactly once");
  }
}

async function run(kind: "yarvo" | "bare") {
  const folder = await mkdtemp(join(tmpdir(), "yarvo-relay-"));
  const people = seed(folder);
  const server = fork(new URL("./messages.relay.server.ts", import.meta.url), [kind, folder]);
  const exited = once(server, "exit");
  const clients: RawSocket[] = [];
  try {
    const { url } = await reportOf(server);
    for (const person of people) clients.push(await openRawSocket({ url }, person));
    await converse(clients, 0, WARM_UP_MESSAGES);
    const start = performance.now();
    await converse(clients, WARM_UP_MESSAGES, MESSAGES_EACH);
    const perSecond = (CLIENTS * MESSAGES_EACH) / ((performance.now() - start) / 1000);
    return { perSecond, megabytes: (await reportOf(server)).peakMegabytes };
  } finally {
    for (const client of clients) client.close();
    server.kill();
    await exited;
    await rm(folder, { recursive: true, force: true });
  }
}

export async function measureRelay(): Promise<Figure[]> {
  const bare = await run("bare");
  const { perSecond, megabytes } = await run("yarvo");
  return [
    {
      name: "server.relay",
      value: perSecond,
      unit: "messages/s",
      bare: bare.perSecond,
      goal: { text: "at least half of bare", isMet: perSecond >= bare.perSecond / 2 },
    },
    {
      name: "server.memory",
      value: megabytes,
      unit: "MB",
      bare: bare.megabytes,
      goal: { text: `at most ${MEMORY_GOAL}`, isMet: megabytes <= MEMORY_GOAL },
    },
  ];
}
