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
import { afterAll, expect, test, vi } from "vitest";

/** As long as the server meant to wait, which it doesn't here. */
const pauses: number[] = [];
vi.mock("node:timers/promises", async (load) => ({
  ...(await load<typeof import("node:timers/promises")>()),
  setTimeout: async (ms: number) => void pauses.push(ms),
}));

const isBack = () => pauses.reduce((sum, ms) => sum + ms, 0) > 30 * 60_000;
const pushes = await openPushService({ answer: () => (isBack() ? 201 : 503) });
afterAll(pushes.close);
withAdaAndBob({ pushHosts: [pushes.origin] });

test("a message is told of although the push service was down for half an hour", async () => {
  befriend();
  await bob.ask("POST users/updatedevice", { deviceToken: pushes.subscribe("bob") });
  const phone = await connect(ada);
  expect(await phone.ask("chatConfig", { ...toBob(nextTime()), pushData: {} })).toEqual(SAVED);
  await eventually(() => pushes.to("bob")).toHaveLength(5);
  expect(server.logged.splice(0)).toEqual([expect.stringContaining("503")]);
});
