/*
 * The frame around the screens is tested here: start and restart, the way back, the edge swipe,
 * loading, sheets, banners and the lock. A probe runs inside the page and opens screens, sheets
 * and banners directly, while Playwright taps, swipes and presses keys as a person would. Most
 * tests walk through one chain of states, so each step relies on the screen that the step before
 * it left in front. The waits between them matter, because a key pressed too early would act on
 * another layer.
 */
import type { Locator } from "playwright-core";
import { expect, test } from "vitest";
import { openWorld, type Phone, type World, type WorldOptions } from "../harness";
import type * as Probe from "../probes/shell.probe";
import { frontScreen, unlock } from "../steps/accounts";
import { restOf } from "../steps/gestures";
import { openSettings, settingRow } from "../steps/settings";

/**
 * The options are spread last, so a test can add settings such as `firstVisit` or even replace the
 * probe.
 */
const openShell = (options: WorldOptions = {}) =>
  openWorld({ probe: new URL("../probes/shell.probe.ts", import.meta.url), ...options });
/**
 * The probe is imported as a type only: its code runs in the page, and here it just gives the
 * calls their types.
 */
const probe = (phone: Phone) => phone.probe<typeof Probe>();
const pressBack = (phone: Phone) => phone.page.evaluate(() => history.back());

/**
 * Signs up through the probe instead of the screens, then opens the app again, so that a test
 * begins as a returning user does: past the PIN, with the messages in front. `realMotion` matters
 * to the tests that look at screens while they slide.
 */
async function signedInPhone(world: World, name: string, userName: string): Promise<Phone> {
  const phone = await world.phone(name, { realMotion: true });
  await phone.sees("Create account");
  await probe(phone).signUp(userName);
  await phone.open();
  await unlock(phone);
  await frontScreen(phone, "messages").waitFor();
  return phone;
}

async function swipeFromEdge(phone: Phone, to: number): Promise<void> {
  const { mouse } = phone.page;
  await phone.page.getByTestId("swipeEdge").hover();
  await mouse.down();
  // The way is split into five moves, so the page sees a finger travelling and not a jump from the
  // edge to the end.
  await mouse.move(to, 420, { steps: 5 });
  await mouse.up();
}

/** What a page uses before there is a service worker is stored after the release, the probe included. */
const hasStoredAll = ({ page }: Phone) =>
  page.evaluate(async () => {
    const used = performance.getEntriesByType("resource").map(({ name }) => name);
    const files = used.filter((name) => /\/(assets|probes)\//.test(name));
    const stored = await Promise.all(files.map((name) => caches.match(name, { ignoreVary: true })));
    // A file that isn't stored yet gives `undefined` and makes the result false. The controller is
    // checked too, since stored files help a restart only if a service worker answers the page's
    // requests.
    return navigator.serviceWorker.controller !== null && stored.every(Boolean);
  });

test("two phones reach the server and keep their data over a restart of phone and server", async () => {
  const world = await openShell({ firstVisit: true });
  const ada = await signedInPhone(world, "phone-a", "Ada");
  const ben = await signedInPhone(world, "phone-b", "Ben");
  const accounts = () => Promise.all([probe(ada).account(), probe(ben).account()]);
  const both = (isOnline: boolean) => ["Ada", "Ben"].map((userName) => ({ userName, isOnline }));
  await expect.poll(accounts).toEqual(both(true));

  // Must come before the server stops: from then on the phones can start only from what they have
  // stored.
  for (const phone of world.phones) await expect.poll(() => hasStoredAll(phone)).toBe(true);
  await world.stopServer();
  for (const phone of world.phones) {
    await phone.restart();
    await unlock(phone);
    await frontScreen(phone, "messages").waitFor();
  }
  // Read once without polling: the accounts must be there as soon as the phones are unlocked, with
  // no server to ask.
  expect(await accounts()).toEqual(both(false));

  await world.startServer();
  // Nothing here prompts the phones to connect again. They have to do it by themselves, which may
  // take a while.
  await expect.poll(accounts, { timeout: 60_000 }).toEqual(both(true));
});

/**
 * Gives the play state of each animation that repeats forever. One without an effect yields
 * `undefined` in the comparison and is left out.
 */
const endlessAnimations = ({ page }: Phone) =>
  page.evaluate(() =>
    document
      .getAnimations()
      .filter(({ effect }) => effect?.getTiming().iterations === Number.POSITIVE_INFINITY)
      .map(({ playState }) => playState),
  );

test("back closes a sheet, a screen and a tab in turn, and at last offers to close the app", async () => {
  const phone = await signedInPhone(await openShell(), "phone-a", "Ada");
  // The pattern fixes only the start of the name, so more text after it does no harm. `selected`
  // makes a wait for this tab also prove that it is the current one.
  const tab = (name: string) =>
    phone.page.getByRole("tab", { name: new RegExp(`^${name}`), selected: true });
  const sheet = phone.page.getByRole("dialog", { name: "Offline lock" });

  // What replaces a sheet's content at once takes over the focus.
  await phone.page.getByRole("button", { name: "Add contact", exact: true }).first().click();
  const options = phone.page.getByTestId("modal_AddFriendOptions");
  await options.getByRole("button").first().focus();
  await probe(phone).showOptionsAnew();
  await expect.poll(() => options.evaluate((it) => it.contains(document.activeElement))).toBe(true);
  // A key that is held down closes one layer, and not what lies under it as well.
  await probe(phone).openSheet();
  await phone.page.getByTestId("modal_OfflineLockInfoMdoal").waitFor();
  // Without a release in between, Playwright sends the second and third press as repeats of a held
  // key. If each counted as a press of its own, the sheet would go along with the options, and the
  // wait for it below would fail.
  for (let press = 1; press <= 3; press++) await phone.page.keyboard.down("Escape");
  await phone.page.keyboard.up("Escape");
  await options.waitFor({ state: "detached" });
  await sheet.waitFor();
  await pressBack(phone);
  await sheet.waitFor({ state: "detached" });

  await phone.page.getByRole("tab", { name: "Settings" }).click();
  await probe(phone).openScreen("plain");
  await frontScreen(phone, "Ping").waitFor();
  // `count` doesn't wait, so the new screen has to be in front first. Roles are looked up among
  // exposed elements only, which means the covered tabs can't be reached by assistive technology
  // either.
  expect(await phone.page.getByRole("tab").count()).toBe(0);
  // The moving dot in the settings below would make the browser draw frames without end.
  await expect.poll(() => endlessAnimations(phone)).toEqual(["paused"]);
  await probe(phone).openSheet();
  await sheet.waitFor();

  await pressBack(phone);
  await sheet.waitFor({ state: "detached" });
  await frontScreen(phone, "Ping").waitFor();
  await pressBack(phone);
  await tab("Settings").waitFor();
  await pressBack(phone);
  await tab("Messages").waitFor();
  // If Escape had raised the question, the back key would now only close that.
  await phone.page.keyboard.press("Escape");
  await pressBack(phone);
  await phone.tap("Yes");
  await phone.sees("Yarvo is closed");
  await phone.tap("Open Yarvo");
  await unlock(phone);
});

test("the edge swipe goes back, and a screen that doesn't load can be left or tried again", async () => {
  const phone = await (await openShell()).phone("phone-a");
  await phone.sees("Create account");

  await probe(phone).openScreen("plain");
  await swipeFromEdge(phone, 300);
  await frontScreen(phone, "initSelectionPage").waitFor();

  // No screen slides in blank.
  expect(await probe(phone).firstSeenOf(3)).toBe("the view");
  await pressBack(phone);
  await frontScreen(phone, "initSelectionPage").waitFor();
  expect(await probe(phone).firstSeenOf(1000)).toBe("the way back");
  await phone.tap("Back");
  await frontScreen(phone, "initSelectionPage").waitFor();

  await probe(phone).openScreen("late");
  await phone.sees("Couldn’t load this page");
  await phone.tap("Back");
  await frontScreen(phone, "initSelectionPage").waitFor();

  await probe(phone).openScreen("late");
  await phone.sees("Couldn’t load this page");
  // "late" fails at first and loads when tried again. Meanwhile the error page has to stay, so
  // that the retry doesn't flash something else.
  expect(await probe(phone).staysWhileTriedAgain()).toBe(true);
  await phone.noLongerSees("Couldn’t load this page");
  await frontScreen(phone, "Ping").waitFor();
  await pressBack(phone);
  await frontScreen(phone, "initSelectionPage").waitFor();

  // With a good line, only another start can help.
  await probe(phone).openScreen("gone");
  await phone.tap("Try again");
  await phone.sees("Couldn’t load this page");
  // The first retry fails like the opening did. The second starts the app anew, which is why the
  // start page is in front afterwards and not the screen that was asked for.
  await phone.tap("Try again");
  await frontScreen(phone, "initSelectionPage").waitFor();
});

/** Whether the second of two quick taps counts for the screen that slides in after the first. */
async function secondTapCounts(button: Locator): Promise<boolean> {
  // Hovering waits until the button has stopped moving, so the place measured next is where a
  // finger would land twice.
  await button.hover();
  return button.evaluate(async (element: HTMLElement) => {
    const { x, y, width, height } = element.getBoundingClientRect();
    element.click();
    await new Promise(requestAnimationFrame);
    const screen = document.querySelector('[data-position="front"]');
    // Every slide is set to the same moment, 200 ms in, so the answer doesn't depend on how fast
    // the machine draws.
    for (const slide of screen?.getAnimations() ?? []) slide.currentTime = 200;
    // The middle of the button as it was before the tap: with x 20 and width 100, the point lies
    // at 70, whatever covers it now.
    const hit = document.elementFromPoint(x + width / 2, y + height / 2);
    // The screen itself answers to none: it only keeps taps from what it holds.
    return hit !== screen && (screen?.contains(hit) ?? false);
  });
}

test("a wait that is over at once dims nothing, and any other fades away", async () => {
  const phone = await (await openShell()).phone("phone-a");
  await phone.sees("Create account");
  expect([await probe(phone).groundAfter(100), await probe(phone).groundAfter(1000)]).toEqual([
    0, 1,
  ]);
});

test("a double tap opens a page, or leaves it, and does nothing on the next", async () => {
  const phone = await signedInPhone(await openShell(), "phone-a", "Ada");
  await openSettings(phone);
  expect(await secondTapCounts(settingRow(phone, "Account recovery"))).toBe(false);
  const page = frontScreen(phone, "accountRecovery");
  expect(await secondTapCounts(page.getByRole("button", { name: "Back" }))).toBe(false);
  // The double tap on "Back" has left the page, so it is opened once more for the round with
  // reduced motion.
  await settingRow(phone, "Account recovery").click();
  await page.waitFor();

  // With little motion the next page is there at once.
  await phone.page.emulateMedia({ reducedMotion: "reduce" });
  expect(await secondTapCounts(page.getByRole("button", { name: "Back" }))).toBe(false);
  expect(await secondTapCounts(settingRow(phone, "Account recovery"))).toBe(false);
});

test("leaving the app takes sheet and banner away, and back doesn't get past the lock", async () => {
  const phone = await signedInPhone(await openShell(), "phone-a", "Ada");
  const banner = phone.page.getByTestId("messageBanner");
  await probe(phone).openScreen("plain");
  await restOf(frontScreen(phone, "Ping"));
  expect(await probe(phone).isReachedAroundBanner()).toEqual([true, false, true]);
  await expect.poll(() => probe(phone).pressedAtTop()).toBe("screen");
  // Nobody presses a banner that has only just come: the press was for what it covers.
  expect(await probe(phone).pressedWithBanners()).toEqual(["screen", "banner", "neither"]);
  // Not awaited yet: the promise settles only when the banner is pressed or goes away, and the
  // press comes on the next line.
  const isOpened = probe(phone).showBanner();
  await banner.click();
  expect(await isOpened).toBe(true);
  // Else it would pass for the next one, which would come only once the app is hidden, and stay.
  await banner.waitFor({ state: "detached" });
  await probe(phone).openSheet();
  const wasTapped = probe(phone).showBanner();
  // `[\s\S]` also matches line breaks, so the word is ruled out on all lines after the name and
  // not just on its own.
  expect(await banner.innerText()).toMatch(/Theo Brandt(?![\s\S]*secret)/);

  await phone.hide();
  await phone.bringBack();
  // False means that the banner went without being pressed, so leaving the app must not open what
  // it announced.
  expect(await wasTapped).toBe(false);
  await phone.noLongerSees("Offline lock");
  // Back is pressed while the lock is up. If it got through, it would close the screen underneath,
  // and "Ping" would no longer be in front after the PIN.
  await pressBack(phone);
  await unlock(phone);
  await frontScreen(phone, "Ping").waitFor();
});
