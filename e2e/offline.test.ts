/*
 * Checks how the app lives in a browser: starting from its stored copy, changing releases, being
 * installed, keeping to its own host and saying why it can't run. A new release is made by editing
 * the served files, and the helpers read from the page which release is shown and from the service
 * worker whether another waits.
 */
import { readFile, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { expect, test } from "vitest";
import { openWorld, type Phone } from "./harness";

/**
 * The start counts as finished once the splash is hidden.
 */
const startPage = (phone: Phone) => phone.page.locator("#splash").waitFor({ state: "hidden" });

const releaseOf = (phone: Phone) =>
  phone.page.locator('meta[name="description"]').getAttribute("content");

const workerState = (phone: Phone) =>
  phone.page.evaluate(async () => {
    // A waiting worker is asked for first. The old one still controls the page meanwhile, so the
    // other order would answer "stored".
    const registration = await navigator.serviceWorker.getRegistration();
    if (registration?.waiting) return "another waits";
    return navigator.serviceWorker.controller ? "stored" : "not stored";
  });

async function replaceIn(file: string, from: RegExp, to: string): Promise<void> {
  await writeFile(file, (await readFile(file, "utf8")).replace(from, to));
}

test("once loaded, the app opens without a network and takes a new release at its next start", async () => {
  const world = await openWorld();
  const phone = await world.phone("phone-a");
  await startPage(phone);
  await expect.poll(() => workerState(phone)).toBe("stored");

  await phone.cutNetwork();
  await phone.restart();
  await startPage(phone);
  const first = await releaseOf(phone);

  // The description is what releaseOf reads, so the changed text shows which page was loaded.
  await replaceIn(join(world.siteFolder, "index.html"), /End-to-end[^"]*/, "The second release");
  // A browser finds a new worker by comparing the script's bytes. Without this change the new page
  // would go unnoticed.
  await replaceIn(join(world.siteFolder, "service-worker.js"), /"version":"\w+"/, '"version":"2"');
  await phone.restoreNetwork();
  await phone.open();
  await expect.poll(() => workerState(phone)).toBe("another waits");
  expect(await releaseOf(phone)).toBe(first);

  await phone.restart();
  await expect.poll(() => releaseOf(phone)).toBe("The second release");
  await startPage(phone);
  // Only the new release's cache may remain.
  await expect.poll(() => phone.page.evaluate(() => caches.keys())).toEqual(["release-2"]);
});

test("the app can be installed and may load nothing from other hosts", async () => {
  const world = await openWorld();
  const phone = await world.phone("phone-a", { wholeBrowser: true });
  await startPage(phone);

  const browser = await phone.page.context().newCDPSession(phone.page);
  expect((await browser.send("Page.getInstallabilityErrors")).installabilityErrors).toEqual([]);

  // The refusal is logged as an error, so it is announced before it is provoked.
  phone.expectErrors(/Content Security Policy/);
  const refused = await phone.page.evaluate(
    () =>
      new Promise((resolve) => {
        // The listener stands before the picture is asked for, or the event could be missed.
        document.addEventListener("securitypolicyviolation", (event) => resolve(event.blockedURI));
        new Image().src = "http://elsewhere.localhost/picture.png";
      }),
  );
  expect(refused).toBe("http://elsewhere.localhost/picture.png");
});

test("a second window and a browser that lacks something are each told so", async () => {
  const world = await openWorld();
  const phone = await world.phone("phone-a");
  await startPage(phone);

  const second = await phone.openSecondTab();
  await second.getByText("already open in another window").waitFor();
  await second.close();

  // The script takes effect at the next load, hence the opening after it. The property sits on the
  // prototype, so it is deleted there.
  await phone.page.addInitScript(() => Reflect.deleteProperty(Navigator.prototype, "locks"));
  await phone.open();
  await phone.sees(/Yarvo can’t run here. It needs .*lock/i);
});
