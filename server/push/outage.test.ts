import { openPushService } from "@testing/network/pushService";
import {
  ada,
  befriend,
  bob,
  chatId,
  connect,
  eventually,
  link,
  SAVED,
  server,
  toBob,
  withAdaAndBob,
} from "@testing/raw/adaAndBob";
import { nextTime } from "@testing/raw/rawGroups";
import { afterAll, beforeEach, expect, test, vi } from "vitest";
import { recordFrom } from "@/wire/json";

/** How long the server meant to wait: the test notes the pauses and skips them. */
const pauses: number[] = [];
vi.mock("node:timers/promises", async (load) => ({
  ...(await load<typeof import("node:timers/promises")>()),
  setTimeout: async (ms: number) => void pauses.push(ms),
}));

const isBack = () => pauses.reduce((sum, ms) => sum + ms, 0) > 30 * 60_000;
let onPush: () => unknown = () => {};
const pushes = await openPushService({
  async answer() {
    await onPush();
    return isBack() ? 201 : 503;
  },
});
afterAll(pushes.close);
withAdaAndBob({ pushHosts: [pushes.origin] });
beforeEach(() => {
  pauses.length = 0;
  pushes.arrived.length = 0;
  onPush = () => {};
});

async function writeToBob(created = nextTime()): Promise<void> {
  befriend();
  await bob.ask("POST users/updatedevice", { deviceToken: pushes.subscribe("bob") });
  const phone = await connect(ada);
  expect(await phone.ask("chatConfig", { ...toBob(created), pushData: {} })).toEqual(SAVED);
}

test("a message is told of although the push service was down for half an hour", async () => {
  await writeToBob();
  await eventually(() => pushes.to("bob")).toHaveLength(5);
  expect(server.logged.splice(0)).toEqual([expect.stringContaining("503")]);
});

async function signOut(): Promise<void> {
  server.store.pushAddresses.remove({ account: bob.number, udid: bob.udid });
}

async function readOnLaptop(lastCreated: string): Promise<void> {
  const laptop = await connect(link(bob));
  await laptop.ask("chatConfig", { type: "messageSeen", conversationId: chatId, lastCreated });
}

test.each([
  ["has been signed out", signOut],
  ["isn't the one on which it was read", readOnLaptop],
])("a phone that %s meanwhile is told of nothing once the service is back", async (_, happen) => {
  const created = nextTime();
  onPush = () => happen(created);
  await writeToBob(created);
  await eventually(() => pauses).toContain(5000);
  await new Promise((resolve) => setTimeout(resolve, 200));
  expect(pushes.to("bob")).toHaveLength(1);
  expect(server.logged.splice(0)).toEqual([expect.stringContaining("503")]);
});

test("the end of a call is sent again although the phone was here for a moment", async () => {
  befriend();
  await bob.ask("POST users/updatedevice", { deviceToken: pushes.subscribe("bob") });
  const phone = await connect(ada);
  const call = { receiver: bob.number, isAudioCall: false, pushId: "CALL_1" };
  const { id } = recordFrom(recordFrom(await phone.ask("UPDATE_ACTIVE_CALL", call)).data);
  const ends = () => pushes.to("bob").filter(({ type }) => type === "callOver");
  onPush = async () => ends().length === 1 && (await connect(bob)).close();
  await phone.ask("REQUEST", { id, to: bob.number });
  await phone.ask("DELETE_CURRENT_CALL_RECORD", { callID: id });
  await eventually(ends).toHaveLength(3);
  expect(server.logged.splice(0)).toEqual([expect.stringContaining("503")]);
});
