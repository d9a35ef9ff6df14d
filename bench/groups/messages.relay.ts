/*
 * Measures how many messages a second the server passes on between pairs of clients, and how much
 * memory it takes, beside a bare relay under the same load. The bare one is measured to its end
 * before ours starts. On each, a short warm-up precedes the timed traffic over the same
 * connections, and the numbering of messages runs on from one to the other. Every conversation
 * ends with a check that nothing was lost or doubled.
 */
import type { Store } from "@server/store";
import { type RawSocket, rawEnvelope } from "@testing/rawSocket";
import { isAccepted } from "@/wire/socket/replies";
import type { Figure } from "../figure";
import { numberOf, onRelay, type Relay } from "../relay";

const CLIENTS = 500;
const WARM_UP_MESSAGES = 4;
const MESSAGES_EACH = 40;
/** The ciphertext of a short sentence. */
const CONTENT = "x".repeat(120);
const MEMORY_GOAL = 300;

/**
 * Flipping the lowest bit pairs neighbours: 0 with 1, 2 with 3. The number of clients has to be
 * even, or the last would write to nobody.
 */
const partnerOf = (index: number) => numberOf(index ^ 1);

function befriendPairs(store: Store, numbers: readonly string[]): void {
  // Each number befriends its partner, so every pair ends up with both directions.
  for (const [index, number] of numbers.entries()) {
    store.contacts.befriend(number, partnerOf(index), "Friend");
  }
}

/** All at once, each waiting for its acknowledgement before it sends the next. */
async function converse(clients: RawSocket[], first: number, count: number): Promise<void> {
  await Promise.all(
    clients.map(async (client, index) => {
      for (let sent = first; sent < first + count; sent++) {
        // Counting on from the first index keeps a client's messages apart: the warm-up takes 0 to
        // 3, the timed part 4 to 43.
        const fields = { created: String(1_800_000_000_000 + sent), content: CONTENT };
        const envelope = rawEnvelope(numberOf(index), partnerOf(index), fields);
        if (!isAccepted(await client.ask("chatConfig", envelope))) throw new Error("Refused");
      }
    }),
  );
  await Promise.all(clients.map((client) => client.settle()));
  // A client hears from its one partner, and its payloads include the earlier ones: after the
  // timed part there must be 4 + 40 = 44.
  if (clients.some((client) => client.payloadsOf("chatConfig").length !== first + count)) {
    throw new Error("Not every message arrived exactly once");
  }
}

async function timeTraffic({ clients, peakMegabytes }: Relay) {
  await converse(clients, 0, WARM_UP_MESSAGES);
  const start = performance.now();
  await converse(clients, WARM_UP_MESSAGES, MESSAGES_EACH);
  // All clients together send 500 * 40 = 20,000 messages, so 4 seconds would give 5000 a second.
  const perSecond = (CLIENTS * MESSAGES_EACH) / ((performance.now() - start) / 1000);
  return { perSecond, megabytes: await peakMegabytes() };
}

export async function measureRelay(): Promise<Figure[]> {
  const crowd = { people: CLIENTS, seed: befriendPairs };
  const bare = await onRelay("bare", crowd, timeTraffic);
  const { perSecond, megabytes } = await onRelay("yarvo", crowd, timeTraffic);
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
