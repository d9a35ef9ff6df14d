/*
 * Walks the app's tabs, routes and modals in three looks and expects an empty list of faults. One
 * world is opened with sample files beside its site and three people signed up on its server. Each
 * look then gets its own phone, which registers, is filled with data, opens again and unlocks
 * before the walk. The probe works inside the page, where it opens, checks and leaves screens,
 * while this side takes the pictures and types into forms. Faults gather as strings, so one run
 * can report many, but a screen that throws ends the test.
 */
import { copyFile } from "node:fs/promises";
import { join } from "node:path";
import { signUpWithKeys } from "@testing/raw/rawGroups";
import { expect, test } from "vitest";
import { openWorld, type Phone } from "../harness";
import { register, unlock } from "../steps/accounts";
import { fixture } from "../steps/picking";
import { findFlaws } from "../steps/reading";
import { findLosses } from "./everyScreen/losses";
import type * as EveryScreen from "./everyScreen/probe";

/** `type` is the browser's font size, 16 unless somebody needs it larger. */
const LOOKS = [
  { name: "dark", theme: "dark", width: 390, height: 844, type: 16 },
  { name: "light", theme: "light", width: 390, height: 844, type: 16 },
  { name: "small", theme: "dark", width: 320, height: 640, type: 24 },
] as const;

/** It takes five hundred pictures, and other tests may have the processor. */
const PATIENCE_MS = 900_000;

const PEOPLE = ["Benedita Vasconcelos", "Carl", "Dora"];

const insideOf = (phone: Phone) => phone.probe<typeof EveryScreen>();

/** Opens every screen and modal, takes its picture, and resolves with what is wrong. */
async function lookAtAll(phone: Phone): Promise<string[]> {
  const inside = insideOf(phone);
  const faults: string[] = [];
  for (const screen of await inside.screens()) {
    const where = `${phone.name} ${screen.kind} ${screen.name}`;
    // The phone keeps one list of errors for the whole walk. With 4 in it here and 6 after
    // opening, `slice(4)` blames this screen for the last two alone.
    const before = phone.errors.length;
    try {
      await inside.open(screen);
      faults.push(
        ...[
          ...(await inside.findFaults(screen)),
          ...(await phone.page.evaluate(findFlaws)),
          ...phone.errors.slice(before),
        ].map((fault) => `${where}: ${fault}`),
      );
      // The picture comes before `findLosses`, which fills in the fields and presses the back key.
      await phone.screenshot(`screen ${screen.kind} ${screen.name}`);
      faults.push(...(await findLosses(phone, screen)).map((fault) => `${where}: ${fault}`));
      await inside.leave(screen);
    } catch (error) {
      throw new Error(`${where}: ${error}`, { cause: error });
    }
  }
  return faults;
}

test(
  "every screen opens, can be read in both themes and on a small phone, and loses nothing typed by a slip",
  async () => {
    const world = await openWorld({ probe: new URL("./everyScreen/probe.ts", import.meta.url) });
    for (const name of ["sideways.jpg", "clip.mp4", "lease.pdf"]) {
      await copyFile(fixture(name), join(world.siteFolder, name));
    }
    // Signed up once, as all three phones save the same people. `Promise.all` keeps their order,
    // and the first is the one most screens show.
    const people = await Promise.all(
      PEOPLE.map(async (name) => ({
        name,
        number: (await signUpWithKeys(world.server, name)).number,
      })),
    );

    // Side by side: a theme holds for a whole run of the app.
    const faults = LOOKS.map(async ({ name, theme, width, height, type }) => {
      const phone = await world.phone(name, { theme, reducedMotion: true, tone: 440, tour: true });
      await register(phone, "Ada");
      await insideOf(phone).fillAccount(people);
      const browser = await phone.page.context().newCDPSession(phone.page);
      // Type and size are set before the app is opened again, so that it starts in its look.
      await browser.send("Page.setFontSizes", { fontSizes: { standard: type } });
      await phone.page.setViewportSize({ width, height });
      await phone.open();
      await unlock(phone);
      return lookAtAll(phone);
    });
    expect((await Promise.all(faults)).flat()).toEqual([]);
  },
  PATIENCE_MS,
);
