/*
 * Measures the server's work when phones that have missed nothing connect again, and compares it
 * with a bare relay. The store is first filled with contacts, chats and groups. Phones then return
 * in rounds, and what each is told in one round is what it claims to hold in the next. That makes
 * the first round a full delivery, which is left out of the median. The figure is working time per
 * phone as the relay reports it, not the time a phone waits.
 */
import { openGroupKeys } from "@server/security/groupKeys";
import { readSettings } from "@server/settings";
import type { Store } from "@server/store";
import { openRawSocket, type RawSocket } from "@testing/raw/rawSocket";
import { delay } from "@/core/async/deadline";
import { recordFrom } from "@/wire/json";
import { type Figure, median } from "../../figure";
import { numberOf, onRelay, type Relay } from "../../relay";

/**
 * Taken from the parameter of onRelay, so the two can't drift apart.
 */
type Kind = Parameters<typeof onRelay>[0];

const PHONES = 500;
const CHATS = 20;
const GROUPS = 2;
const GROUP_SIZE = 10;
const ROUNDS = 5;
/** As after a restart, when all return within moments. */
const AT_ONCE = 50;
const GOAL_MS = 2;
const POLL_MS = 5;

function giveChats(store: Store, numbers: readonly string[], folder: string): void {
  // One group key is made and shared by all the groups.
  const key = openGroupKeys(readSettings({ YARVO_DATA: folder }), store).create();
  for (const [index, number] of numbers.entries()) {
    // Each phone opens chats with the ten after it and is named by the ten before it, which makes
    // twenty. The numbers wrap around: phone 495 reaches 505 % 500 = 5 at its tenth step.
    for (let step = 1; step <= CHATS / 2; step++) {
      const friend = numberOf((index + step) % PHONES);
      store.contacts.befriend(number, friend, "Friend");
      store.contacts.befriend(friend, number, "Friend");
      store.conversations.open(number, friend);
    }
    // Only the first of every ten phones goes on, and creates the groups for itself and the nine
    // that follow.
    if (index % GROUP_SIZE > 0) continue;
    for (let count = 0; count < GROUPS; count++) {
      // No two groups share an id: phone 0 takes the offsets 0 and 1, phone 10 takes 20 and 21.
      const id = String(1_700_000_000_000 + index * GROUPS + count);
      store.groups.create({ id, creator: number, ...key }, { groupName: "Group" });
      for (const member of numbers.slice(index, index + GROUP_SIZE)) {
        store.groups.setMember(id, member, { standing: "joined", joinedAt: 1 });
      }
    }
  }
}

/** What the app names as it returns. */
function heldBy({ payloadsOf }: RawSocket): object {
  // The latest greeting counts, should there be several.
  const { data } = recordFrom(payloadsOf("INIT").at(-1));
  const { configuration, conversations, groups } = recordFrom(data);
  // Conversations come before groups, and a list that is missing adds nothing.
  const entries = [conversations, groups].flatMap((list) => (Array.isArray(list) ? list : []));
  return {
    heldEntries: entries.map((entry) => recordFrom(entry).digest).join(","),
    heldConfiguration: configuration,
  };
}

/**
 * Ours has greeted a phone with this event. Until then a phone asks nothing: our server cuts whoever does. The bare one
 * greets nobody, and only answers.
 */
async function greeted(client: RawSocket, kind: Kind): Promise<void> {
  if (kind === "bare") await client.settle();
  else while (client.payloadsOf("GET_ALL_GROUP_MESSAGES").length === 0) await delay(POLL_MS);
}

/** Gives the server's work for each phone that comes back. */
async function comeBack(kind: Kind, relay: Relay, held: object[]): Promise<number> {
  const { url, people, workMs } = relay;
  const before = await workMs();
  // All workers take from this one queue. Nothing is awaited between looking and taking, so no
  // phone is taken twice.
  const waiting = [...people.entries()];
  async function next(): Promise<void> {
    for (let phone = waiting.shift(); phone; phone = waiting.shift()) {
      const [index, person] = phone;
      // In the first round nothing is held yet, and the phone says so.
      const client = await openRawSocket({ url }, person, held[index] ?? { heldEntries: "" });
      await greeted(client, kind);
      // Kept under the phone's index and not in the order of return, since the workers finish in
      // any order.
      held[index] = heldBy(client);
      client.close();
    }
  }
  await Promise.all(Array.from({ length: AT_ONCE }, next));
  // The work of the whole round is shared out: 750 ms over 500 phones is 1.5 ms each.
  return ((await workMs()) - before) / people.length;
}

const measureOn = (kind: Kind): Promise<number> =>
  onRelay(kind, { people: PHONES, seed: giveChats }, async (relay) => {
    // The connections that came with the relay are closed first, so that every phone in the rounds
    // really comes back.
    for (const client of relay.clients) client.close();
    const held: object[] = [];
    const rounds: number[] = [];
    // Six rounds run, of which five count. They follow each other, because each needs what the
    // last one left in held.
    for (let round = 0; round <= ROUNDS; round++) rounds.push(await comeBack(kind, relay, held));
    // In the first round, each is given everything.
    return median(rounds.slice(1));
  });

/** For phones that were here before, and have missed nothing. */
export async function measureGreeting(): Promise<Figure> {
  // The array's entries are awaited in order, so the two servers aren't measured at the same time.
  const [value, bare] = [await measureOn("yarvo"), await measureOn("bare")];
  const goal = { text: `at most ${GOAL_MS} ms more than bare`, isMet: value - bare <= GOAL_MS };
  return { name: "server.greeting", value, unit: "ms", bare, goal };
}
