import { readFileSync } from "node:fs";
import { join } from "node:path";
import { gzipSync } from "node:zlib";
import type { Phone } from "../../../e2e/harness/phone";
import { BLANK_PATH } from "../../../e2e/harness/site";
import { createWorld } from "../../../e2e/harness/world";
import { type Figure, type Measure, median, repeat } from "../../figure";
import { dailyStart } from "./daily";
import { firstVisit } from "./first";
import { FIRST_BUTTON, watchFor, whenUsable } from "./watch";

const RUNS = 7;

async function openStartPage(phone: Phone): Promise<{ ms: number; loaded: string[] }> {
  await phone.open(BLANK_PATH);
  await phone.open();
  await phone.sees(FIRST_BUTTON);
  return whenUsable(phone);
}

async function openEmptyPage(phone: Phone): Promise<number> {
  await phone.open(BLANK_PATH);
  return phone.page.evaluate(() => performance.getEntriesByType("navigation")[0]?.duration ?? 0);
}

async function warmStart(): Promise<Figure[]> {
  const world = await createWorld();
  try {
    const phone = await world.phone("phone-a");
    await phone.sees(FIRST_BUTTON);
    await phone.page.evaluate(() => navigator.serviceWorker.ready.then(() => undefined));
    await watchFor(phone, FIRST_BUTTON);

    const starts = await repeat(RUNS, () => openStartPage(phone));
    const warm = median(starts.map(({ ms }) => ms));
    const bare = median(await repeat(RUNS, () => openEmptyPage(phone)));

    const scripts = new Set(starts.flatMap(({ loaded }) => loaded).filter(isPageScript));
    const sizes = [...scripts].map(
      (path) => gzipSync(readFileSync(join(world.siteFolder, path))).length,
    );
    const kB = sizes.reduce((sum, size) => sum + size, 0) / 1000;

    return [
      {
        name: "start.warm",
        value: warm,
        unit: "ms",
        bare,
        goal: { text: "at most 500 ms more", isMet: warm - bare <= 500 },
      },
      {
        name: "start.script",
        value: kB,
        unit: "kB",
        goal: { text: "at most 200", isMet: kB <= 200 },
      },
    ];
  } finally {
    await world.close();
  }
}

function isPageScript(path: string): boolean {
  return path.endsWith(".js") && !/worker/i.test(path);
}

export const measure: Measure = async () => [
  ...(await warmStart()),
  ...(await firstVisit()),
  ...(await dailyStart()),
];
