import { randomBytes } from "node:crypto";
import { envelopeOf } from "@server/socket/messages/messages";
import type { TestServer } from "@testing/network/server";
import { signUpRaw } from "@testing/raw/rawApi";
import { delay } from "@/core/async/deadline";
import { createWorld } from "../../../e2e/harness/world";
import { register } from "../../../e2e/steps/accounts";
import { type Figure, type Measure, median, repeat } from "../../figure";
import { type Sealed, sealTexts } from "../../sealing";
import { measureGreeting } from "./greeting";
import { measureRelay } from "./relay";

const WAITING = 5000;
/** The chat list draws no more rows than fill the screen, and each has to show its count. */
const SENDERS = 8;
const RUNS = 5;
const GOAL_FACTOR = 2;
const GOAL_PER_SECOND = 1000;
const POLL_MS = 50;

interface Receiver {
  account: string;
  udid: string;
}

function leaveOnServer({ store }: TestServer, receiver: Receiver, messages: Sealed[]): void {
  store.db.transaction(() => {
    for (const { userNumber: sender, created, content } of messages) {
      const draft = {
        type: "text",
        messageType: "normal",
        id: created,
        time: created,
        created,
        content,
      };
      const { conversationId, message: body } = envelopeOf(sender, receiver.account, draft);
      store.inbox.put(receiver, { sender, conversationId, created, kind: "message text", body });
    }
  });
}

async function measureCatchUp(): Promise<Figure> {
  const probeFile = new URL("./probe.ts", import.meta.url);
  const world = await createWorld({ probe: probeFile });
  try {
    const { server } = world;
    const phone = await world.phone("phone-a", { size: "large" });
    await register(phone, "Ada");
    const probe = phone.probe<typeof import("./probe")>();
    const senders = await repeat(SENDERS, async () => ({
      userNumber: (await signUpRaw(server)).number,
      secretKey: randomBytes(32).toString("hex"),
    }));
    const receiver = await probe.befriend(senders);
    await probe.disconnect();
    await phone.page.getByTestId("tab_messages").click();

    const timings = await repeat(RUNS, async () => {
      leaveOnServer(server, receiver, await sealTexts(senders, WAITING));
      const ms = await probe.catchUp(WAITING, senders);
      while (server.store.inbox.countFor(receiver) > 0) await delay(POLL_MS);
      await probe.disconnect();
      return { ms, bare: await probe.decryptAndStore(await sealTexts(senders, WAITING)) };
    });

    const value = median(timings.map(({ ms }) => ms));
    const bare = median(timings.map((timing) => timing.bare));
    const goal = {
      text: `at most ${GOAL_FACTOR} times bare, and at least ${GOAL_PER_SECOND} a second`,
      isMet: value <= bare * GOAL_FACTOR && WAITING / (value / 1000) >= GOAL_PER_SECOND,
    };
    return { name: "messages.catchup", value, unit: "ms", bare, goal };
  } finally {
    await world.close();
  }
}

export const measure: Measure = async () => [
  await measureCatchUp(),
  await measureGreeting(),
  ...(await measureRelay()),
];
