import { signUpRaw } from "@testing/raw/rawApi";
import type { Phone } from "../../../e2e/harness/phone";
import { createWorld, type World } from "../../../e2e/harness/world";
import { PIN, register } from "../../../e2e/steps/accounts";
import { messageField } from "../../../e2e/steps/chats";
import { signIn } from "../../../e2e/steps/signIn";
import { type Figure, type Measure, median, repeat } from "../../figure";

/** A hundred thousand messages. */
const DEVICE = { chats: 500, messages: 70_000 };
const RUNS = 5;
const RESTORES = 3;
const SENDS = 20;
const GOAL_FACTOR = 2;
const SEND_GOAL_MS = 250;

let sent = 0;

const probeOf = (phone: Phone) => phone.probe<typeof import("./probe")>();

interface Timing {
  ms: number;
  bare: number;
}

function compare(name: string, timings: readonly Timing[]): Figure {
  const value = median(timings.map(({ ms }) => ms));
  const bare = median(timings.map((timing) => timing.bare));
  const goal = {
    text: `at most ${GOAL_FACTOR} times bare`,
    isMet: value <= GOAL_FACTOR * bare,
  };
  return { name, value, unit: "ms", bare, goal };
}

async function running(phone: Phone): Promise<Figure> {
  const probe = probeOf(phone);
  const timings = await repeat(RUNS, async () => ({
    bare: await probe.runBare(),
    ms: await probe.run(),
  }));
  return compare("backup.run", timings);
}

/**
 * Measures each restore on a phone of its own that has just signed in: an engine that has worked
 * before is faster.
 */
async function restoring(world: World, number: string): Promise<Figure> {
  let count = 0;
  async function onNextPhone(sample: "restore" | "restoreBare"): Promise<number> {
    const phone = await world.phone(`next-${++count}`);
    await signIn(phone, number, PIN, "RestoreBackupScreen");
    // The page's own code may still be on its way.
    await phone.page.getByTestId("restoreBackup").waitFor();
    const ms = await probeOf(phone)[sample]();
    await phone.kill();
    return ms;
  }
  const timings = await repeat(RESTORES, async () => ({
    bare: await onNextPhone("restoreBare"),
    ms: await onNextPhone("restore"),
  }));
  return compare("backup.restore", timings);
}

async function slowestBubble(phone: Phone, ready?: () => Promise<void>): Promise<number> {
  const probe = probeOf(phone);
  const samples = await repeat(SENDS, async () => {
    const text = `Message number ${++sent}.`;
    const shown = probe.awaitText(text);
    await messageField(phone).fill(text);
    await ready?.();
    const pressed = await probe.pressSend();
    return (await shown) - pressed;
  });
  return Math.max(...samples);
}

/** The bare side sends while nothing else runs. */
async function sending(phone: Phone, partner: string): Promise<Figure> {
  const probe = probeOf(phone);
  await probe.openChatWith(partner);
  const bare = await slowestBubble(phone);
  await probe.keepRunning();
  const value = await slowestBubble(phone, probe.untilRunning);
  await probe.stopRunning();
  const goal = { text: `at most ${SEND_GOAL_MS} ms`, isMet: value <= SEND_GOAL_MS };
  return { name: "backup.send", value, unit: "ms", bare, goal };
}

export const measure: Measure = async () => {
  const world = await createWorld({ probe: new URL("./probe.ts", import.meta.url) });
  try {
    const phone = await world.phone("phone-a");
    const number = await register(phone, "Ada");
    const partner = (await signUpRaw(world.server)).number;
    await probeOf(phone).addContact(partner, "Ben");
    await probeOf(phone).seed(partner, DEVICE);
    await probeOf(phone).switchOn();
    const run = await running(phone);
    const send = await sending(phone, partner);
    await phone.kill();
    return [run, await restoring(world, number), send];
  } finally {
    await world.close();
  }
};
