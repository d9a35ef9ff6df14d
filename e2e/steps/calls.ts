import { readSettings } from "@server/settings";
import type { Page } from "playwright-core";
import { openWorld, type Phone } from "../harness";
import type { PhoneOptions } from "../harness/browser";
import { makeFriends } from "./friends";

export const callsOn = (phone: Phone) => phone.probe<typeof import("../probes/calls.probe")>();

/** Two phones that hear a tone each and have each other's number. Their calls stay on loopback. */
export async function openCallers(looks: { ada?: PhoneOptions; ben?: PhoneOptions } = {}) {
  const world = await openWorld({
    probe: new URL("../probes/calls.probe.ts", import.meta.url),
    settings: { calls: readSettings({}).calls },
  });
  const [ada, ben] = await Promise.all([
    world.phone("ada", { tone: 440, ...looks.ada }),
    world.phone("ben", { tone: 1000, ...looks.ben }),
  ]);
  const [, bens] = await makeFriends(ada, ben);
  for (const phone of [ada, ben]) await callsOn(phone).watchConnections();
  return { ada, ben, bens };
}

/** Waits for the call's screen in this phase. */
export const callScreen = ({ page }: { page: Page }, phase: string) =>
  page.locator(`[data-testid="callScreen"][data-phase="${phase}"]`).waitFor();

export const callGone = ({ page }: { page: Page }) =>
  page.getByTestId("callLayer").waitFor({ state: "detached" });
