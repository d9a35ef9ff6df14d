/*
 * Switches a phone to German, restarts it without a network, and then looks for layout flaws with
 * large letters. The order matters: the service worker must control the page before the connection
 * is cut, and the language must have been fetched before the restart. The rest runs in German, so
 * its steps look for German labels. The browser's font size is changed through a debugging session
 * and set back before the last steps.
 */
import { expect, test } from "vitest";
import { OFFERED } from "@/assets/locales/languages";
import { openWorld, type Phone } from "../harness";
import { enterPin, frontScreen, register, unlock } from "../steps/accounts";
import { findFlaws } from "../steps/reading";
import { openSetting } from "../steps/settings";

/**
 * A page without a controlling service worker has nothing that could answer its requests offline,
 * so the test waits for this before it cuts the network.
 */
const isStored = (phone: Phone) =>
  phone.page.evaluate(() => Boolean(navigator.serviceWorker.controller));

/** What the phone has fetched since its first start, and kept. */
async function storedLanguages(phone: Phone): Promise<string[]> {
  // Runs inside the page, where the caches are, and returns plain addresses because Request
  // objects can't be passed back to the test.
  const urls = await phone.page.evaluate(async () => {
    const releases = await Promise.all((await caches.keys()).map((name) => caches.open(name)));
    const requests = await Promise.all(releases.map((release) => release.keys()));
    return requests.flat().map(({ url }) => url);
  });
  // Goes by the file name: "de" counts as stored if some address contains "/assets/de-".
  return OFFERED.filter((code) => urls.some((url) => url.includes(`/assets/${code}-`)));
}

test("a phone that changes to German speaks it from the next start on, even an offline one", async () => {
  const world = await openWorld();
  const phone = await world.phone("phone-a");
  await register(phone, "Ada");
  await expect.poll(() => isStored(phone)).toBe(true);

  await openSetting(phone, "Change language");
  const languages = frontScreen(phone, "changeLanguage");
  await languages.getByRole("button", { name: /Deutsch/ }).click();
  await languages.getByRole("button", { name: "Save" }).click();
  const restart = phone.page.getByRole("alertdialog").getByRole("button", { name: "Restart" });
  await restart.waitFor();
  // Cut before the restart, so that the German texts can come only from what the phone has stored.
  await phone.cutNetwork();
  await restart.click();

  await phone.sees("PIN eingeben");
  await unlock(phone);
  expect(await phone.page.evaluate(() => document.documentElement.lang)).toBe("de");
  // Exactly one language: a phone that fetched all the offered ones in advance would fail here.
  expect(await storedLanguages(phone)).toEqual(["de"]);

  const browser = await phone.page.context().newCDPSession(phone.page);
  // Twice the 16 that is set again further down.
  await browser.send("Page.setFontSizes", { fontSizes: { standard: 32 } });
  // A label that outgrows its tab would touch the next one's.
  const widths = await phone.page
    .getByTestId(/^tab_/)
    .evaluateAll((tabs) => tabs.map((tab) => Math.round(tab.getBoundingClientRect().width)));
  // Equal widths collapse into one entry, while a single wider tab would make it two.
  expect(new Set(widths).size).toBe(1);

  await phone.restoreNetwork();
  // Here words are longer than a line: the way to the login ID, and the recovery.
  await phone.page.getByTestId("tab_messages").click();
  await phone.page.getByTestId("accountSwitch").click();
  await phone.tap("Weitere Quon hinzufügen");
  await phone.tap("Anmelden");
  await phone.sees("Oder mit dem Anmeldenamen");
  await expect.poll(() => phone.page.evaluate(findFlaws)).toEqual([]);
  await phone.page.keyboard.press("Escape");
  await phone.page.keyboard.press("Escape");
  await frontScreen(phone, "messages").waitFor();
  await openSetting(phone, "Kontowiederherstellung");
  await phone.tap(/^Mehr erfahren/);
  await phone.sees("Kontowiederherstellung einrichten");
  await expect.poll(() => phone.page.evaluate(findFlaws)).toEqual([]);
  await phone.page.keyboard.press("Escape");
  await browser.send("Page.setFontSizes", { fontSizes: { standard: 16 } });
  await phone.tap(/^Sicherheitsfragen/);
  await enterPin(phone);
  await phone.tap("Frage wählen");
  await phone.sees("Wie hieß dein erstes Haustier?");
});
