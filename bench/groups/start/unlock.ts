import { writeFileSync } from "node:fs";
import { join } from "node:path";
import type { Phone } from "../../../e2e/harness/phone";
import { BLANK_PATH, PROBE_PATH } from "../../../e2e/harness/site";
import { createWorld } from "../../../e2e/harness/world";
import { register } from "../../../e2e/steps/accounts";
import { type Figure, median, repeat } from "../../figure";
import { watchFor, whenUsable } from "./watch";

const RUNS = 5;
const MESSAGES = 80_000;
const PIN_KEY = "0";
const BARE_PATH = "/bare.html";

function writeBarePage(folder: string): void {
  const script = `import { readRow } from "${PROBE_PATH}"; globalThis.firstRow = readRow();`;
  writeFileSync(join(folder, "bare.js"), script);
  const page = '<!doctype html><script type="module" src="/bare.js"></script>';
  writeFileSync(join(folder, BARE_PATH), page);
}

/** A browser that has just started, and has seen nothing of the app's address yet. */
async function startCold(phone: Phone): Promise<void> {
  await phone.stop();
  await phone.switchOn();
}

async function toFirstRow(phone: Phone): Promise<number> {
  await startCold(phone);
  await phone.open(BARE_PATH);
  return phone.page.evaluate<number>("globalThis.firstRow");
}

async function toPinPad(phone: Phone): Promise<number> {
  await startCold(phone);
  await watchFor(phone, PIN_KEY);
  await phone.open();
  return (await whenUsable(phone)).ms;
}

export async function coldUnlock(): Promise<Figure> {
  const world = await createWorld({ probe: new URL("./probe.ts", import.meta.url) });
  try {
    writeBarePage(world.siteFolder);
    const phone = await world.phone("phone-a");
    const number = await register(phone, "Ada");
    await phone.page.evaluate(() => navigator.serviceWorker.ready.then(() => undefined));
    await phone.open(BLANK_PATH);
    await phone.probe<typeof import("./probe")>().seed(number, MESSAGES);

    const runs = await repeat(RUNS, async () => ({
      bare: await toFirstRow(phone),
      ms: await toPinPad(phone),
    }));
    const value = median(runs.map((run) => run.ms));
    const bare = median(runs.map((run) => run.bare));
    const goal = { text: "at most 500 ms more", isMet: value - bare <= 500 };
    return { name: "start.unlock", value, unit: "ms", bare, goal };
  } finally {
    await world.close();
  }
}
