/*
 * Puts together the figures of this group, of which the warm start is measured here, on one phone
 * that has already loaded the app. The three measurements are awaited in turn, so none competes
 * with another for the processor.
 */
import type { Phone } from "../../../e2e/harness/phone";
import { BLANK_PATH } from "../../../e2e/harness/site";
import { createWorld } from "../../../e2e/harness/world";
import { type Figure, type Measure, median, repeat } from "../../figure";
import { dailyStart } from "./daily";
import { firstVisit } from "./first";
import { FIRST_BUTTON, watchFor, whenUsable } from "./watch";

const RUNS = 7;

async function openStartPage(phone: Phone): Promise<number> {
  // Leaving for the blank page first makes the next opening a full load, with a new mark and a
  // clock that starts at zero.
  await phone.open(BLANK_PATH);
  await phone.open();
  await phone.sees(FIRST_BUTTON);
  return (await whenUsable(phone)).ms;
}

async function openEmptyPage(phone: Phone): Promise<number> {
  await phone.open(BLANK_PATH);
  return phone.page.evaluate(() => performance.getEntriesByType("navigation")[0]?.duration ?? 0);
}

async function warmStart(): Promise<Figure> {
  const world = await createWorld();
  try {
    const phone = await world.phone("phone-a");
    await phone.sees(FIRST_BUTTON);
    await phone.page.evaluate(() => navigator.serviceWorker.ready.then(() => undefined));
    await watchFor(phone, FIRST_BUTTON);

    const warm = median(await repeat(RUNS, () => openStartPage(phone)));
    const bare = median(await repeat(RUNS, () => openEmptyPage(phone)));
    // A warm median of 620 ms against a bare 130 differs by 490 and meets the goal.
    const goal = { text: "at most 500 ms more", isMet: warm - bare <= 500 };
    return { name: "start.warm", value: warm, unit: "ms", bare, goal };
  } finally {
    await world.close();
  }
}

export const measure: Measure = async () => [
  await warmStart(),
  ...(await firstVisit()),
  ...(await dailyStart()),
];
