/*
 * Times a group message from its sending until the last other member has it, on the app's relay
 * and on a bare one. `measureFanout` keeps both relays open at once, with crowds of the same size
 * and `foundGroup` as their seed, and sends one message on each in turn. The median of the rounds
 * after the warm-up becomes the figure.
 */
import { openGroupKeys } from "@server/security/groupKeys";
import { readSettings } from "@server/settings";
import type { Store } from "@server/store";
import type { RawSocket } from "@testing/raw/rawSocket";
import { withDeadline } from "@/core/async/deadline";
import { EGroupEvents, EGroupTypes } from "@/wire/enums";
import { isAccepted } from "@/wire/socket/replies";
import { atMost, type Figure, median, repeat } from "../../figure";
import { onRelay, type Relay } from "../../relay";

const GROUP = "1700000000000";
const WARM_UP = 20;
const MESSAGES = 100;
/** The ciphertext of a short sentence. */
const CONTENT = "x".repeat(120);
const PATIENCE_MS = 30_000;
const GOAL_FACTOR = 2;

/**
 * The first number founds the group, and the loop begins with it again, so the creator is set as
 * joined like everybody else.
 */
function foundGroup(store: Store, numbers: readonly string[], folder: string): void {
  const { groups } = store;
  const [creator = ""] = numbers;
  const keys = openGroupKeys(readSettings({ YARVO_DATA: folder }), store).create();
  groups.create({ id: GROUP, creator, ...keys }, { groupName: "Crowd" });
  for (const number of numbers)
    groups.setMember(GROUP, number, { standing: "joined", joinedAt: 1 });
}

/**
 * Doesn't decrypt: in this one process the phones would do so one after the other, and the last
 * would wait for all.
 */
function arrivalAt({ socket }: RawSocket): Promise<unknown> {
  // Drops the catch-all listeners. The `once` below hears a single event, so each message needs a
  // new call.
  socket.offAny();
  return new Promise((resolve) => socket.once(EGroupEvents.GROUP_CONFIG, resolve));
}

/**
 * Goes up with each message on either relay, so that no two share a `created`.
 */
let clock = 1_700_000_000_000;

/** From sending until the last of the others has it. */
async function timeMessage({ clients }: Relay): Promise<number> {
  const [author, ...others] = clients;
  const created = String(clock++);
  const message = { type: "text", messageType: "normal", created, time: created, content: CONTENT };
  const request = { type: EGroupTypes.CREATE_MESSAGE, groupId: GROUP, message };
  // The listeners are in place before the request leaves, or a quick arrival could be missed.
  const arrivals = Promise.all(others.map(arrivalAt));
  const started = performance.now();
  const answer = author?.ask(EGroupEvents.GROUP_CONFIG, request);
  await withDeadline(arrivals, PATIENCE_MS, "A group message");
  // Taken before the author's answer is awaited, so a slow answer doesn't count.
  const ms = performance.now() - started;
  if (!isAccepted(await answer)) throw new Error("The message was refused");
  return ms;
}

export async function measureFanout(people: number): Promise<Figure> {
  const crowd = { people, seed: foundGroup };
  // The two sides take turns, so that a busy machine slows both.
  const timings = await onRelay("bare", crowd, (bare) =>
    onRelay("yarvo", crowd, (yarvo) =>
      repeat(WARM_UP + MESSAGES, async () => ({
        bare: await timeMessage(bare),
        ms: await timeMessage(yarvo),
      })),
    ),
  );
  // Leaves out the first 20 of 120 rounds. If the bare median of the other 100 is 8 ms, the goal
  // is at most 16 ms.
  const counted = timings.slice(WARM_UP);
  const value = median(counted.map(({ ms }) => ms));
  const bare = median(counted.map((timing) => timing.bare));
  const figure = { name: "groups.fanout", value, unit: "ms", bare };
  return atMost(figure, GOAL_FACTOR * bare, `${GOAL_FACTOR} times bare`);
}
