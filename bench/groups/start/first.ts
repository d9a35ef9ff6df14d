/*
 * Times a visit by a new phone on a slowed processor and line, once to the app and once to a bare
 * page in each run, and turns the medians into figures for time, script size and bytes received.
 * The bare page has to be in the site folder before the visits begin. Every visit gets its own
 * phone and kills it afterwards. The world is closed even when a visit throws.
 */
import { randomBytes } from "node:crypto";
import { readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { gzipSync } from "node:zlib";
import type { Phone } from "../../../e2e/harness/phone";
import { BLANK_PATH } from "../../../e2e/harness/site";
import { createWorld, type World } from "../../../e2e/harness/world";
import { type Figure, median, repeat } from "../../figure";
import { FIRST_BUTTON, watchFor, whenUsable } from "./watch";

const RUNS = 3;
/**
 * The line's speed is given in bits: 1,600,000 / 8 makes 200,000 bytes a second.
 */
const CHEAP = { slowdown: 4, bytesPerSecond: 1_600_000 / 8, roundTripMs: 150 };
const BARE_PATH = "/bare.html";
const BARE_SCRIPT_BYTES = 200_000;

/** One script that draws the button. The rest of it is a comment, which costs the line alone. */
function writeBarePage(folder: string): void {
  const code = `document.body.innerHTML = "<button>${FIRST_BUTTON}</button>"; //`;
  // Each random byte becomes two hex digits, so 100,000 bytes fill 200,000 characters, and the
  // slice below cuts off what the code ahead of them adds. Being random, the digits can't be
  // compressed to much less than half.
  const filling = randomBytes(BARE_SCRIPT_BYTES / 2).toString("hex");
  writeFileSync(join(folder, "bare.js"), (code + filling).slice(0, BARE_SCRIPT_BYTES));
  writeFileSync(join(folder, BARE_PATH), '<!doctype html><script defer src="/bare.js"></script>');
}

async function newCheapPhone(world: World): Promise<Phone> {
  const phone = await world.phone(`phone-${world.phones.length}`, { path: BLANK_PATH });
  const devtools = await phone.page.context().newCDPSession(phone.page);
  await devtools.send("Emulation.setCPUThrottlingRate", { rate: CHEAP.slowdown });
  // The empty page's connection would be a head start.
  phone.line.cut();
  phone.line.restore();
  phone.line.slowTo(CHEAP.bytesPerSecond, CHEAP.roundTripMs);
  return phone;
}

async function visit(world: World, path: string) {
  const phone = await newCheapPhone(world);
  // Has to come ahead of the opening, since an init script runs only in pages loaded after it was
  // added.
  await watchFor(phone, FIRST_BUTTON);
  const before = phone.line.bytesReceived();
  // Listening begins before the page opens, so the message can't be missed. The count is read as
  // it arrives, and bytes that come later stay out.
  const [received] = await Promise.all([
    phone.page
      .waitForEvent("console", (line) => line.text() === "usable")
      .then(phone.line.bytesReceived),
    phone.open(path),
  ]);
  const { ms, loaded } = await whenUsable(phone);
  await phone.kill();
  return { ms, kB: (received - before) / 1000, loaded };
}

const isPageScript = (path: string) => path.endsWith(".js") && !/worker/i.test(path);

/** Gzipped, in kB. */
function sizeOfScripts(siteFolder: string, loaded: readonly string[]): number {
  // A path that was loaded twice counts once.
  const sizes = [...new Set(loaded)]
    .filter(isPageScript)
    .map((path) => gzipSync(readFileSync(join(siteFolder, path))).length);
  return sizes.reduce((sum, size) => sum + size, 0) / 1000;
}

export async function firstVisit(): Promise<Figure[]> {
  const world = await createWorld({ compressed: true });
  try {
    writeBarePage(world.siteFolder);
    const runs = await repeat(RUNS, async () => ({
      ...(await visit(world, "/")),
      bare: (await visit(world, BARE_PATH)).ms,
    }));
    const ms = median(runs.map((run) => run.ms));
    const bare = median(runs.map((run) => run.bare));
    const kB = median(runs.map((run) => run.kB));
    const scripts = median(runs.map((run) => sizeOfScripts(world.siteFolder, run.loaded)));
    // With a bare median of 900 ms, the app may take up to 1800 ms.
    const twiceBare = { text: "at most twice bare", isMet: ms <= 2 * bare };
    return [
      { name: "start.first", value: ms, unit: "ms", bare, goal: twiceBare },
      {
        name: "start.script",
        value: scripts,
        unit: "kB",
        goal: { text: "at most 200", isMet: scripts <= 200 },
      },
      {
        name: "start.wire",
        value: kB,
        unit: "kB",
        goal: { text: "at most 250", isMet: kB <= 250 },
      },
    ];
  } finally {
    await world.close();
  }
}
