import { readSettings, type Settings } from "@server/settings";
import type { Page } from "playwright-core";
import type { Phone } from "../harness";
import { type FriendsOptions, openFriends } from "./friends";

export const callsOn = (phone: Phone) => phone.probe<typeof import("../probes/calls.probe")>();

/** What their microphones hear, in Hz. */
export const ADAS_PITCH = 440;
export const BENS_PITCH = 1000;

interface Callers extends Pick<FriendsOptions, "ada" | "ben"> {
  /** Where the server's settings for calls differ from their defaults. */
  calls?: Partial<Settings["calls"]>;
}

/** Two friends whose phones can call. What they say stays on loopback. */
export async function openCallers({ ada, ben, calls }: Callers = {}) {
  const friends = await openFriends({
    probe: new URL("../probes/calls.probe.ts", import.meta.url),
    settings: { calls: { ...readSettings({}).calls, ...calls } },
    ada: { tone: ADAS_PITCH, ...ada },
    ben: { tone: BENS_PITCH, ...ben },
  });
  for (const phone of [friends.ada, friends.ben]) await callsOn(phone).watchConnections();
  return friends;
}

/** Waits for the call's screen in this phase. */
export const callScreen = ({ page }: { page: Page }, phase: string) =>
  page.locator(`[data-testid="callScreen"][data-phase="${phase}"]`).waitFor();

export const callGone = ({ page }: { page: Page }) =>
  page.getByTestId("callLayer").waitFor({ state: "detached" });
