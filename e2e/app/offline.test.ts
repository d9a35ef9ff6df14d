/*
 * Tests what the service worker stores of the site, and when a newer release takes the place of
 * the running one. A typical test waits until workerState says "stored", changes the files in the
 * world's site folder or disturbs the phone's line, and then reads the outcome from workerState,
 * releaseOf and the names of the caches. That first wait matters: before it, no worker controls
 * the page, and a cut network would leave nothing to open. Tests that demand an update change the
 * shared APP_SETTINGS and restore them at their end.
 */
import { createHash } from "node:crypto";
import { once } from "node:events";
import { readdir, readFile, rm, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { setTimeout as delay } from "node:timers/promises";
import { Script } from "node:vm";
import { APP_SETTINGS } from "@server/seed/appSettings";
import { expect, onTestFinished, test } from "vitest";
import { formatNumber } from "@/wire/numbers";
import { APP_BUILD } from "@/wire/version";
import { BLANK_PATH, openWorld, type Phone, type World } from "../harness";
import { frontScreen, isRegistration, register, unlock } from "../steps/accounts";
import { leaveProfile, messageRow, messageRows, openChat, write } from "../steps/chats";
import { addFriend, contactRow, openContacts } from "../steps/friends";
import { chooseAction } from "../steps/messageActions";
import { attach, fixture, sendFrom } from "../steps/picking";
import { release, releaseOf, releasePage, releaseWorker, replaceIn } from "../steps/releases";
import { openSettings, settingRow } from "../steps/settings";
import { leaveRoom, limitStorage } from "../steps/storage";

/**
 * The state "hidden" is also reached when the element is gone altogether, so it doesn't matter
 * whether the app hides the splash or removes it.
 */
const startPage = (phone: Phone) => phone.page.locator("#splash").waitFor({ state: "hidden" });

/**
 * Tells how far the worker has come, as seen from the open page. It answers at once, so callers
 * poll it.
 */
const workerState = (phone: Phone) =>
  phone.page.evaluate(async () => {
    const registration = await navigator.serviceWorker.getRegistration();
    // This has to be asked first. While another worker waits, the old one usually still controls
    // the page, and "stored" would hide the newcomer.
    if (registration?.waiting) return "another waits";
    // The controller is null until a worker is active and has taken charge of this very page.
    return navigator.serviceWorker.controller ? "stored" : "not stored";
  });

/** Empties the browser's own cache, which would hide what the service worker lacks. */
async function forgetDownloads(phone: Phone): Promise<void> {
  const browser = await phone.page.context().newCDPSession(phone.page);
  // This leaves the Cache Storage alone, where the releases are kept, so what still loads without
  // a network has come from there.
  await browser.send("Network.clearBrowserCache");
}

/**
 * Finds the path of a built file whose name goes on with a dash and more after the given part. The
 * dash keeps "AVATAR-2" from finding "AVATAR-21-…", and the ending tells files apart that share a
 * name.
 */
async function assetNamed({ siteFolder }: World, name: string, ending = ""): Promise<string> {
  const files = await readdir(join(siteFolder, "assets"));
  return `/assets/${files.find((file) => file.startsWith(`${name}-`) && file.endsWith(ending))}`;
}

/**
 * A response of any status counts as true, even a 404. False means that the fetch itself has
 * failed, as it does when the worker refuses to answer.
 */
const loads = (phone: Phone, path: string) =>
  phone.page.evaluate((url) => fetch(url).then(Boolean, () => false), path);

test("once loaded, the app opens without a network and takes a new release at its next start", async () => {
  const world = await openWorld({ firstVisit: true });
  const phone = await world.phone("phone-a");
  await startPage(phone);
  await expect.poll(() => workerState(phone)).toBe("stored");

  await phone.cutNetwork();
  await phone.restart();
  // With the line cut before the restart, the page and its scripts can come only from what the
  // phone has stored.
  await startPage(phone);
  const first = await releaseOf(phone);

  await release(world, 2);
  await phone.restoreNetwork();
  await phone.open();
  await expect.poll(() => workerState(phone)).toBe("another waits");
  // The new release is complete but waits: the page that is open was still served by the old one.
  expect(await releaseOf(phone)).toBe(first);

  await phone.restart();
  await expect.poll(() => releaseOf(phone)).toBe("Release 2");
  await startPage(phone);
  // The old release's cache is cleared away after the change, a little later than the page
  // appears, hence the poll.
  await expect.poll(() => phone.page.evaluate(() => caches.keys())).toEqual(["release-2"]);
});

test("a newcomer whom the first script doesn't reach can try again, with the link that he came by", async () => {
  const world = await openWorld({ firstVisit: true });
  const phone = await world.phone("phone-a", { path: BLANK_PATH });
  phone.expectNetworkErrors();
  const link = "/?link=http://localhost/invite/1";
  // Only the first request fails, so the same script gets through when the link is tapped.
  await phone.page.route(/\/assets\/index-.*\.js$/, (route) => route.abort(), { times: 1 });
  await phone.open(link);
  const wayOn = phone.page.getByRole("link", { name: "Try again" });
  expect(await wayOn.isVisible()).toBe(false);
  // The ten seconds after which the page says it.
  await phone.page.evaluate(() => {
    // Each animation jumps to its end, which saves the wait. An endless one would make finish()
    // throw, so none may be running here.
    for (const animation of document.getAnimations()) animation.finish();
  });
  await wayOn.click();
  await phone.sees(/^You’ve been invited/);
});

test("a line that breaks while the app is being stored only puts that off", async () => {
  const world = await openWorld({ firstVisit: true });
  const phone = await world.phone("phone-a", { path: BLANK_PATH });
  phone.expectNetworkErrors();
  const storing = () =>
    phone.page.evaluate(async () => {
      const { installing } = (await navigator.serviceWorker.getRegistration()) ?? {};
      return installing ? "begun" : "not begun";
    });
  // The slow line stretches the storing, so that the cut below falls in the middle of it.
  phone.line.slowTo(1_000_000);
  await phone.open();
  // The worker may be installing only briefly, so the poll looks every 20 milliseconds.
  await expect.poll(storing, { interval: 20 }).toBe("begun");
  phone.line.cut();
  // A worker that had finished would also no longer be installing; the line that was cut
  // beforehand rules that out.
  await expect.poll(storing).toBe("not begun");
  phone.line.restore();
  // The page isn't opened again, so the app has to take up the storing by itself once the line is
  // back.
  await expect.poll(() => workerState(phone)).toBe("stored");
});

/**
 * The bytes of compiled code that a start has taken up for the script, and found good. The browser is a new one, since
 * an open one also remembers what it hasn't written down.
 */
async function compiledBefore(phone: Phone, script: string): Promise<number> {
  // The browser is started without opening the app yet, so that the trace is already running when
  // the script is compiled.
  await phone.stop();
  await phone.switchOn();
  const browser = phone.page.context().browser();
  // Playwright may give no browser for a context that was launched together with its profile, and
  // tracing needs one.
  if (!browser) throw new Error("The browser can't be traced");
  await browser.startTracing(phone.page, { categories: ["v8", "disabled-by-default-v8.compile"] });
  await phone.open();
  await startPage(phone);
  const trace = JSON.parse(String(await browser.stopTracing()));
  const compiled = trace.traceEvents
    .filter(({ name }: { name: string }) => name === "v8.compileModule")
    .map(({ args }: { args: { data: Record<string, unknown> } }) => args.data)
    .find(({ url }: Record<string, unknown>) => String(url).endsWith(script));
  // Zero covers three cases: the script wasn't in the trace, no compiled code was offered for it,
  // or the code was rejected. In the first two cacheRejected is missing, so only an explicit false
  // counts.
  return compiled?.cacheRejected === false ? Number(compiled.consumedCacheSize) : 0;
}

test("a later start takes up what the browser has compiled before", async () => {
  const world = await openWorld({ firstVisit: true });
  const phone = await world.phone("phone-a");
  await startPage(phone);
  await expect.poll(() => workerState(phone)).toBe("stored");
  const script = await assetNamed(world, "start", ".js");
  // This proves that the later size comes from an earlier start and isn't there from the
  // beginning.
  expect(await compiledBefore(phone, script)).toBe(0);
  // The browser writes it down some time after the start that has compiled it.
  await expect.poll(() => compiledBefore(phone, script)).toBeGreaterThan(100_000);
});

test("a new release isn't kept with a network's sign-in page in place of its own", async () => {
  const world = await openWorld();
  const phone = await world.phone("phone-a");
  await startPage(phone);
  await expect.poll(() => workerState(phone)).toBe("stored");
  // Has the browser look for a new worker and tells whether its release was stored whole. A worker
  // whose installation fails is dropped, so once nothing is installing any more, a waiting one
  // means success.
  const isNextKept = () =>
    phone.page.evaluate(async () => {
      const registration = await navigator.serviceWorker.ready;
      await registration.update();
      while (registration.installing) await new Promise((resolve) => setTimeout(resolve, 50));
      return registration.waiting !== null;
    });

  const file = join(world.siteFolder, "index.html");
  const page = await readFile(file);
  // First, since the app may look for a new release at any moment.
  await writeFile(file, "<form>Room number</form>");
  await releaseWorker(world, 2);
  expect(await isNextKept()).toBe(false);
  // The release itself stays the same and only the page's content returns, so it was that content
  // which had kept the release out.
  await writeFile(file, page);
  expect(await isNextKept()).toBe(true);
});

/** Has the site go on to a release with a new file of 2 MB. */
async function releaseLarger({ siteFolder }: World, version: string): Promise<void> {
  const added = `/assets/added-0000000${version}.js`;
  // A row of two million slashes is one long comment, so the file is large and still a valid
  // script.
  const content = "//".repeat(1_000_000);
  // Sixteen characters of base64 hold the first 96 bits of the hash. The worker's list has to
  // carry the digest of exactly this content.
  const digest = createHash("sha256").update(content).digest("base64").slice(0, 16);
  await writeFile(join(siteFolder, added), content);
  // The file is written before the worker names it, since a browser may look for the new worker at
  // any moment. The replacement puts the file at the head of both lists, and $1 brings back the
  // digests that were there.
  await replaceIn(
    join(siteFolder, "service-worker.js"),
    /"version":"\w+","digests":\{(.*?)"kept":\[/,
    `"version":"${version}","digests":{"${added}":"${digest}",$1"kept":["${added}",`,
  );
}

test("an update that has no room says so and takes none, and one that is overtaken makes way", async () => {
  const world = await openWorld();
  const phone = await world.phone("phone-a");
  await startPage(phone);
  await expect.poll(() => workerState(phone)).toBe("stored");
  const { LINK_ANDROID_BUILD } = APP_SETTINGS;
  onTestFinished(() => void Object.assign(APP_SETTINGS, { LINK_ANDROID_BUILD }));
  // A build one above the app's own makes the running app too old, so that it demands the update
  // at its next start.
  APP_SETTINGS.LINK_ANDROID_BUILD = String(Number(APP_BUILD) + 1);
  const cachesOn = () => phone.page.evaluate(() => caches.keys());
  // So far there is a single cache, that of the running release. Its name is kept to tell it from
  // those that come later.
  const [running = ""] = await cachesOn();
  await phone.open();
  await phone.sees("Update now");

  // The new file alone has 2,000,000 bytes, twice the room that is left.
  await leaveRoom(phone, 1_000_000);
  await releaseLarger(world, "2");
  await phone.tap("Update now");
  await phone.sees(/Free some space/);
  // The app may be trying once more by itself.
  await expect.poll(cachesOn).toEqual([running, "no-room"]);

  await limitStorage(phone);
  const lookForUpdate = () =>
    phone.page.evaluate(async () => void (await (await navigator.serviceWorker.ready).update()));
  // The worker's file hasn't changed since the failed attempt, so this also shows that a release
  // without room is tried again.
  await lookForUpdate();
  await expect.poll(() => workerState(phone)).toBe("another waits");
  await releaseLarger(world, "3");
  await lookForUpdate();
  // Nothing remains of the second release, which was waiting, nor of the mark that there was no
  // room.
  await expect.poll(cachesOn).toEqual([running, "release-3"]);
});

test("a release that takes over leaves what a newer one has stored by then", async () => {
  const world = await openWorld();
  const phone = await world.phone("phone-a");
  await startPage(phone);
  await expect.poll(() => workerState(phone)).toBe("stored");
  const lookForUpdate = () =>
    phone.page.evaluate(async () => void (await (await navigator.serviceWorker.ready).update()));
  // Looks in the one cache that is named. If there is no such cache yet, the match finds nothing
  // and the answer is false.
  const isPageStored = (release: string) =>
    phone.page.evaluate(
      async (cacheName) => Boolean(await caches.match("/", { cacheName })),
      release,
    );

  await release(world, 2);
  await lookForUpdate();
  await expect.poll(() => workerState(phone)).toBe("another waits");

  // The third has a new file, which takes its time.
  await releasePage(world, 3);
  await releaseLarger(world, "3");
  // The page is small and the added file large, so on a slow line there is a time when only the
  // page is stored.
  phone.line.slowTo(500_000);
  await lookForUpdate();
  await expect.poll(() => isPageStored("release-3"), { interval: 20 }).toBe(true);
  // From here on the rest of the third release is held back, which leaves it half stored while the
  // second takes over.
  const letGo = phone.line.hold("down");
  // A waiting worker takes over once no page uses the old one, and leaving the site brings that
  // about.
  await phone.page.goto("about:blank");
  await phone.open();
  expect(await releaseOf(phone)).toBe("Release 2");

  letGo();
  await expect.poll(() => workerState(phone)).toBe("another waits");
  await phone.cutNetwork();
  await phone.page.goto("about:blank");
  await phone.open();
  // Without a network the page must come from the third release's cache. Had the second cleared
  // that cache when it took over, the page would be missing from it.
  expect(await releaseOf(phone)).toBe("Release 3");
});

/**
 * Leaves a phone whose page still runs the first release while the second is stored and waits. The
 * site is opened again after the release so that the browser looks for a new worker.
 */
async function openAheadOfUpdate() {
  const world = await openWorld();
  const phone = await world.phone("phone-a");
  await startPage(phone);
  await expect.poll(() => workerState(phone)).toBe("stored");
  await release(world, 2);
  await phone.open();
  await expect.poll(() => workerState(phone)).toBe("another waits");
  return { world, phone };
}

test("a newer release is there for whoever signs up, and is offered in the settings", async () => {
  const { world, phone } = await openAheadOfUpdate();
  await register(phone, "Ada");
  expect(await releaseOf(phone)).toBe("Release 2");

  await openSettings(phone);
  // The second release is the running one by now, so nothing is on offer until the third is
  // stored.
  expect(await settingRow(phone, "A new version is available").count()).toBe(0);
  await release(world, 3);
  await phone.page.evaluate(async () => (await navigator.serviceWorker.ready).update());
  await expect.poll(() => workerState(phone)).toBe("another waits");
  await phone.page.getByTestId("tab_callLogs").click();
  await openSettings(phone);
  await settingRow(phone, "A new version is available").click();
  await expect.poll(() => releaseOf(phone)).toBe("Release 3");
});

test("whoever taps the update has it at once, with a second window open or without a network", async () => {
  const world = await openWorld();
  const phone = await world.phone("phone-a");
  await startPage(phone);
  await expect.poll(() => workerState(phone)).toBe("stored");
  const { LINK_ANDROID_BUILD } = APP_SETTINGS;
  onTestFinished(() => void Object.assign(APP_SETTINGS, { LINK_ANDROID_BUILD }));
  APP_SETTINGS.LINK_ANDROID_BUILD = String(Number(APP_BUILD) + 1);

  await phone.open();
  // As long as any window uses the old worker, a waiting one would normally stay back. The tap has
  // to bring the change about in spite of this window.
  const second = await phone.openSecondTab();
  // Wait for this notice, since the second window would take the place of the first while that restarts.
  await second.getByText("open in another window").waitFor();
  await release(world, 2);
  await phone.tap("Update now");
  await expect.poll(() => releaseOf(phone)).toBe("Release 2");

  await release(world, 3);
  await phone.open();
  await expect.poll(() => workerState(phone)).toBe("another waits");
  await phone.sees("Update now");
  // The third release is already stored, so the tap must get by with what is on the phone.
  await phone.cutNetwork();
  await phone.tap("Update now");
  await expect.poll(() => releaseOf(phone)).toBe("Release 3");
});

test("the sign-up begins ahead of the database, and one visit is enough to see calls and contacts, write and send a photo offline", async () => {
  const world = await openWorld({ firstVisit: true });
  const [ada, ben] = await Promise.all([
    world.phone("phone-a", { path: BLANK_PATH }),
    world.phone("phone-b"),
  ]);
  const held = new AbortController();
  // The promise is made before the app opens and stays settled, so requests for the worker that
  // come after the abort pass at once. Further calls of abort() change nothing.
  const released = once(held.signal, "abort");
  await ada.page.context().route("**/database.worker-*", async (route) => {
    await released;
    await route.continue();
  });
  // If the sign-up waited for the database, each would wait for the other: the database's script
  // is held until the request for an account goes out.
  await ada.open();
  // The engine comes only once the server has been asked to make the account.
  ada.page.on("request", (request) => isRegistration(request) && held.abort());
  const [adasNumber, bensNumber] = await Promise.all([register(ada, "Ada"), register(ben, "Ben")]);
  await addFriend(ada, { name: "Ben", number: bensNumber });
  await expect.poll(() => workerState(ada)).toBe("stored");

  // Otherwise a file that the service worker has missed could still come from the browser's own
  // cache and go unnoticed.
  await forgetDownloads(ada);
  await ada.cutNetwork();
  await ada.restart();
  await unlock(ada);
  await ada.page.getByTestId("tab_callLogs").click();
  await ada.sees("Your calls will be listed here");
  await openContacts(ada);
  await contactRow(ada, { name: "Ben", number: bensNumber }).click();
  await leaveProfile(ada);
  await openChat(ada, "Ben");
  await write(ada, "From the tunnel");
  await chooseAction(ada, "From the tunnel", "Copy");
  await attach(ada, "Photos", fixture("sideways.jpg"));
  await ada.tap(/can be opened only once/);
  await sendFrom(ada, "ChatImageModal");
  const waits = ada.page.getByRole("button", { name: "Waiting for a connection" });
  // The photo has to be listed as unsent before the line returns, which shows that it was accepted
  // offline.
  await messageRows(ada).filter({ has: waits }).getByRole("img", { name: "Sending" }).waitFor();
  await ada.restoreNetwork();
  await openChat(ben, formatNumber(adasNumber));
  await messageRow(ben, "From the tunnel").waitFor();
});

test("other files are kept from their first use on, into the next release, and never mix", async () => {
  const world = await openWorld();
  const phone = await world.phone("phone-a");
  phone.expectNetworkErrors();
  await expect.poll(() => workerState(phone)).toBe("stored");
  // The three files meet different fates: the first is loaded before the release and then lost by
  // the server, the second is lost without having been loaded, and the third gets other content
  // under its old name.
  const [used, unused, replaced] = await Promise.all([
    assetNamed(world, "AVATAR-21"),
    assetNamed(world, "AVATAR-22"),
    assetNamed(world, "AVATAR-23"),
  ]);
  expect(await loads(phone, used)).toBe(true);
  const [page, part] = await Promise.all([
    assetNamed(world, "ScanDevice"),
    assetNamed(world, "CodeCanvas"),
  ]);
  // As if the part had only now become a file of its own.
  expect(await loads(phone, page)).toBe(true);

  // The server moves on: it has lost two files, and has another under an old name.
  await Promise.all([used, unused].map((path) => rm(join(world.siteFolder, path))));
  await writeFile(join(world.siteFolder, replaced), "of the second release");
  await release(world, 2);
  await forgetDownloads(phone);
  expect(await loads(phone, used)).toBe(true);
  expect(await loads(phone, unused)).toBe(false);
  // The server does answer for this path, but with content of the second release. The page still
  // runs the first, so the answer is refused.
  expect(await loads(phone, replaced)).toBe(false);

  await expect.poll(() => workerState(phone)).toBe("another waits");
  await phone.page.reload();
  await expect.poll(() => releaseOf(phone)).toBe("Release 2");
  await frontScreen(phone, "initSelectionPage").waitFor();
  await expect.poll(() => phone.page.evaluate(() => caches.keys())).toEqual(["release-2"]);
  // The server no longer has this file and the old cache is gone, so the new release must have
  // taken over the stored copy.
  expect(await loads(phone, used)).toBe(true);
  await phone.cutNetwork();
  // The test has loaded the page but hasn't asked for this part before. Offline it can be there
  // only if the worker has stored it unasked.
  expect(await loads(phone, part)).toBe(true);
});

test("a file that was asked for on a dead line comes once the line is back", async () => {
  const world = await openWorld();
  const phone = await world.phone("phone-a");
  phone.expectNetworkErrors();
  await expect.poll(() => workerState(phone)).toBe("stored");

  phone.line.swallow("down");
  const loading = loads(phone, await assetNamed(world, "AVATAR-21"));
  // A swallowed answer brings no error, so the request simply stays open. One second without a
  // result stands for that here.
  expect(await Promise.race([loading, delay(1000, "unanswered")])).toBe("unanswered");
  phone.line.restore();
  // This is the same request as before, not a second one: it has to recover without being asked
  // again.
  expect(await loading).toBe(true);
});

test("the app can be installed and may load nothing from other hosts", async () => {
  const world = await openWorld({ firstVisit: true });
  const phone = await world.phone("phone-a", { wholeBrowser: true });
  await startPage(phone);

  const browser = await phone.page.context().newCDPSession(phone.page);
  expect((await browser.send("Page.getInstallabilityErrors")).installabilityErrors).toEqual([]);

  // The refused picture also leaves an error on the console, which has to be expected before it
  // happens.
  phone.expectErrors(/Content Security Policy/);
  const refused = await phone.page.evaluate(
    () =>
      new Promise((resolve) => {
        // The listener is in place before the picture is asked for. The policy stops the request
        // in the browser, so the other host needn't exist.
        document.addEventListener("securitypolicyviolation", (event) => resolve(event.blockedURI));
        new Image().src = "http://elsewhere.localhost/picture.png";
      }),
  );
  expect(refused).toBe("http://elsewhere.localhost/picture.png");
});

test("a second window takes the app over, and a browser that lacks something is told so", async () => {
  const { phone } = await openAheadOfUpdate();

  const elsewhere = /^Yarvo is open in another window/;
  const second = await phone.openSecondTab("/?link=https%3A%2F%2Fyarvo.example%2Finvite%2Fabc");
  await second.getByText(elsewhere).waitFor();
  await second.getByRole("button", { name: "Use it here" }).click();
  // The link that opened this page isn't lost on the way.
  await second.getByText(/^You’ve been invited/).waitFor();
  await phone.sees(elsewhere);
  // Handing the app from one window to the other must not start the waiting release.
  expect(await workerState(phone)).toBe("another waits");
  await second.close();

  // The script runs ahead of the page's own at the next opening, so the app finds a browser
  // without locks from the start.
  await phone.page.addInitScript(() => Reflect.deleteProperty(Navigator.prototype, "locks"));
  await phone.open();
  await phone.sees(/Yarvo can’t run here. It needs .*lock/i);
});

test("a browser that takes no modules for service workers can read ours", async () => {
  const { siteFolder } = await openWorld();
  const source = await readFile(join(siteFolder, "service-worker.js"), "utf8");
  // Script parses the source as a classic script without running it. An import or export statement
  // would be a syntax error there.
  expect(() => new Script(source)).not.toThrow();
});

test("an iPhone that is too old for some of the scripts is told so by the first", async () => {
  const world = await openWorld({ firstVisit: true });
  const assets = join(world.siteFolder, "assets");
  // Only this script is altered below: "(?<=a)" would become "(?<>a)", whose empty group name is a
  // syntax error. One such literal would keep the whole script from being read, and the message
  // would not appear.
  const first = (await readdir(assets)).find((name) => /^index-.*\.js$/.test(name)) ?? "";
  // Before iOS 16.4, every regular expression that looks behind is a syntax error.
  await replaceIn(join(assets, first), /\(\?<[=!]/g, "(?<>");
  const phone = await world.phone("phone-a", { path: BLANK_PATH });
  // Takes away something that the app needs, so that the first script has a reason to turn the
  // browser down.
  await phone.page.addInitScript(() => Reflect.deleteProperty(globalThis, "CompressionStream"));
  await phone.open();
  await phone.sees(/^Yarvo can’t run here. It needs a browser from 2024/);
});
