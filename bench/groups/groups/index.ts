import type { TestServer } from "@testing/network/server";
import { delay } from "@/core/async/deadline";
import { createWorld } from "../../../e2e/harness/world";
import { register } from "../../../e2e/steps/accounts";
import { openChat } from "../../../e2e/steps/chats";
import { atMost, type Figure, type Measure, median, repeat } from "../../figure";
import { numberOf } from "../../relay";
import { type Sealed, sealTexts } from "../../sealing";
import { startAnew, timeOpenings } from "../chat/opening";
import { measureFanout } from "./fanout";

const NAME = "Crowd";
const MEMBERS = 200;
const WAITING = 5000;
const RUNS = 5;
const CATCH_UP_FACTOR = 3;
const POLL_MS = 50;
const LONG = 50_000;
const OPEN_GOAL_MS = 200;

interface Receiver {
  account: string;
  udid: string;
}

function bringMembers({ store }: TestServer, groupId: string): string[] {
  const numbers = Array.from({ length: MEMBERS - 1 }, (_, index) => numberOf(index));
  store.transaction(() => {
    for (const number of numbers) {
      store.accounts.create(number, "key", {});
      store.groups.setMember(groupId, number, { standing: "joined", joinedAt: 1 });
    }
  });
  return numbers;
}

function leaveOnServer(
  { store }: TestServer,
  { groupId, receiver }: { groupId: string; receiver: Receiver },
  messages: readonly Sealed[],
): void {
  store.transaction(() => {
    for (const { userNumber: sender, created, content } of messages) {
      const body = {
        ...{ type: "text", messageType: "normal", created, time: created, content, user: sender },
        ...{ groupId, chatId: groupId, conversationId: groupId },
      };
      const post = { groupId, sender, created, type: "text", addedTime: "", file: null, body };
      const from = { account: sender, udid: "" };
      store.groupPosts.address(store.groupPosts.put(post), [receiver.account], from);
    }
  });
}

async function measureOnPhone(): Promise<Figure[]> {
  const world = await createWorld({ probe: new URL("./probe.ts", import.meta.url) });
  try {
    const { server } = world;
    const phone = await world.phone("phone-a");
    await register(phone, "Ada");
    const probe = phone.probe<typeof import("./probe")>();
    const group = await probe.createGroup(NAME);
    const { groupId, groupKey, receiver } = group;
    const members = bringMembers(server, groupId);
    await probe.meetMembers(groupId, members);
    await probe.disconnect();

    const senders = members.map((userNumber) => ({ userNumber, secretKey: groupKey }));
    const timings = await repeat(RUNS, async () => {
      const waiting = await sealTexts(senders, WAITING);
      leaveOnServer(server, group, waiting);
      const ms = await probe.catchUp(groupId, waiting.at(-1)?.created ?? "", WAITING);
      while (server.store.news.waitingFor(receiver, ["text"]).length > 0) await delay(POLL_MS);
      await probe.disconnect();
      const others = await sealTexts(senders, WAITING);
      return { ms, bare: await probe.decryptAndStore(others, groupId) };
    });
    const value = median(timings.map(({ ms }) => ms));
    const bare = median(timings.map((timing) => timing.bare));
    const caughtUp = { name: "groups.catchup", value, unit: "ms", bare };

    const newest = Date.now();
    await probe.fillGroup(groupId, members, { count: LONG, until: newest });
    await startAnew(phone);
    // An account's very first chat opens behind a caution.
    await openChat(phone, NAME);
    const opened = await timeOpenings(phone, groupId, String(newest));
    return [
      atMost(caughtUp, CATCH_UP_FACTOR * bare, `${CATCH_UP_FACTOR} times bare`),
      atMost({ name: "groups.open", ...opened }, OPEN_GOAL_MS),
    ];
  } finally {
    await world.close();
  }
}

export const measure: Measure = async () => [
  await measureFanout(MEMBERS),
  ...(await measureOnPhone()),
];
