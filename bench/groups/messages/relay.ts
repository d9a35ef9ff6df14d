import type { Store } from "@server/store";
import { type RawSocket, rawEnvelope } from "@testing/raw/rawSocket";
import { isAccepted } from "@/wire/socket/replies";
import { atMost, type Figure, median } from "../../figure";
import { numberOf, onRelay, type Relay } from "../../relay";

const CLIENTS = 500;
/** How many messages each client sends in a round. */
const MESSAGES_EACH = 20;
const ROUNDS = 3;
/** The ciphertext of a short sentence. */
const CONTENT = "x".repeat(120);
const MEMORY_GOAL = 300;

const partnerOf = (index: number) => numberOf(index ^ 1);

function befriendPairs(store: Store, numbers: readonly string[]): void {
  for (const [index, number] of numbers.entries()) {
    store.contacts.befriend(number, partnerOf(index), "Friend");
  }
}

/** Counts arrivals without decrypting: in this one process that would slow all, and only our side needs it. */
function arrivalsAt({ socket }: RawSocket): () => number {
  let count = 0;
  socket.offAny();
  socket.off("chatConfig").on("chatConfig", () => {
    count += 1;
  });
  return () => count;
}

/** All clients write at once, each waiting for its acknowledgement before it sends the next message. */
async function converse(clients: RawSocket[], first: number, count: number): Promise<void> {
  const arrivals = clients.map(arrivalsAt);
  await Promise.all(
    clients.map(async (client, index) => {
      for (let sent = first; sent < first + count; sent++) {
        const fields = { created: String(1_700_000_000_000 + sent), content: CONTENT };
        const envelope = rawEnvelope(numberOf(index), partnerOf(index), fields);
        if (!isAccepted(await client.ask("chatConfig", envelope))) throw new Error("Refused");
      }
    }),
  );
  await Promise.all(clients.map((client) => client.settle()));
  if (arrivals.some((arrived) => arrived() !== count)) {
    throw new Error("Not every message arrived exactly once");
  }
}

/** Both serve the same traffic turn by turn, so that a busy machine slows both. */
async function timeRounds(relays: Record<"bare" | "yarvo", Relay>) {
  const rates = { bare: [] as number[], yarvo: [] as number[] };
  for (let round = 0; round <= ROUNDS; round++) {
    for (const kind of ["bare", "yarvo"] as const) {
      const start = performance.now();
      await converse(relays[kind].clients, round * MESSAGES_EACH, MESSAGES_EACH);
      const seconds = (performance.now() - start) / 1000;
      // The first round warms both up, and isn't counted.
      if (round > 0) rates[kind].push((CLIENTS * MESSAGES_EACH) / seconds);
    }
  }
  return { bare: median(rates.bare), yarvo: median(rates.yarvo) };
}

export async function measureRelay(): Promise<Figure[]> {
  const crowd = { people: CLIENTS, seed: befriendPairs };
  const { perSecond, megabytes } = await onRelay("bare", crowd, (bare) =>
    onRelay("yarvo", crowd, async (yarvo) => ({
      perSecond: await timeRounds({ bare, yarvo }),
      megabytes: {
        bare: await bare.peakMegabytes(),
        yarvo: await yarvo.peakMegabytes(),
      },
    })),
  );
  return [
    {
      name: "server.relay",
      value: perSecond.yarvo,
      unit: "messages/s",
      bare: perSecond.bare,
      goal: { text: "at least a quarter of bare", isMet: perSecond.yarvo >= perSecond.bare / 4 },
    },
    atMost(
      { name: "server.memory", value: megabytes.yarvo, unit: "MB", bare: megabytes.bare },
      MEMORY_GOAL,
    ),
  ];
}
