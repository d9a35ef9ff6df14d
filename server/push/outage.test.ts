import { openPushService } from "@testing/network/pushService";
import {
  ada,
  befriend,
  bob,
  connect,
  eventually,
  SAVED,
  server,
  toBob,
  withAdaAndBob,
} from "@testing/raw/adaAndBob";
import { nextTime } from "@testing/raw/rawGroups";
import { afterAll, beforeEach, expect, test, vi } from "vitest";

/** How long the server meant to wait: the test notes the pauses and skips them. */
const pauses: number[] = [];
vi.mock("node:timers/promises", async (load) => ({
  ...(await load<typeof import("node:timers/promises")>()),
  setTimeout: async (ms: number) => void pauses.push(ms),
}));

const isBack = () => pauses.reduce((sum, ms) => sum + ms, 0) > 30 * 60_000;
let onPush = () => {};
const pushes = await openPushService({
  answer() {
    onPush();
    return isBack() ? 201 : 503;
  },
});
afterAll(pushes.close);
withAdaAndBob({ pushHosts: [pushes.origin] });
beforeEach(() => {
  pauses.length = 0;
  pushes.arrived.length = 0;
});

async function writeToBob(): Promise<void> {
  befriend();
  await bob.ask("POST users/updatedevice", { deviceToken: pushes.subscribe("bob") });
  const phone = await connect(ada);
  expect(await phone.ask("chatConfig", { ...toBob(nextTime()), pushData: {} })).toEqual(SAVED);
}

test("a message is told of although the push service was down for half an hour", async () => {
  await writeToBob();
  await eventually(() => pushes.to("bob")).toHaveLength(5);
  expect(server.logged.splice(0)).toEqual([expect.stringContaining("503")]);
});

test("a phone that was signed out meanwhile is told of nothing once the service is back", async () => {
  onPush = () => server.store.pushAddresses.remove({ account: bob.number, udid: bob.udid });
  await writeToBob();
  await eventually(() => pauses).toContain(5000);
  await new Promise((resolve) => setTimeout(resolve, 200));
  expect(pushes.to("bob")).toHaveLength(1);
  expect(server.logged.splice(0)).toEqual([expect.stringContaining("503")]);
});
