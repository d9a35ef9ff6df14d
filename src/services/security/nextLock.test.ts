/*
 * Checks when the kept page may stand in for the lock at the next start. Each test opens a phone
 * whose stored look matches its settings, changes one thing, and reads `dueFrom` back from the
 * kept record. That is 0 when the PIN is due at once, the skip window's end while it is open, and
 * a number too large to reach when the page must not be used.
 */
import { openServer } from "@testing/phones/messenger";
import { enter, load, openGuardedWith, PIN } from "@testing/phones/security";
import { expect, test } from "vitest";
import type { Corvel } from "@/core/corvel";

const HOUR_MS = 3_600_000;
/**
 * Five counts, for none to four digits typed, fit a four-digit PIN only.
 */
const LOOK = { html: "<div>", theme: "dark", language: "en", counts: ["0", "1", "2", "3", "4"] };

async function openWithLook() {
  const ada = await openGuardedWith(await openServer(), async () => ({
    ...(await load()),
    ...(await import("@/core/keptLock")),
    ...(await import("./nextLock")),
    ...(await import("./skipWindow")),
  }));
  ada.prefs.colorScheme.set("dark");
  // Has to come before the watching starts, since `noteNextLock` does nothing while no html is
  // kept.
  ada.keepLock(LOOK);
  ada.watchNextLock();
  const isDueIn = (ms: number) => Number(ada.keptLock().dueFrom) <= Date.now() + ms;
  return { ada, isDueIn };
}

test("the page stands in for the lock as soon as the PIN is asked for again", async () => {
  const { ada, isDueIn } = await openWithLook();
  expect(isDueIn(0)).toBe(true);
  await enter(ada, PIN, true);
  await ada.openSkipWindow();
  // The window's end lies between 11 and 13 hours ahead, so the page isn't due at the first mark
  // but is at the second.
  expect([isDueIn(11 * HOUR_MS), isDueIn(13 * HOUR_MS)]).toEqual([false, true]);
  // As a decoy PIN does, after which nothing may look otherwise than after the real one.
  await ada.stopSkippingPin();
  expect([isDueIn(0), ada.keptLock().isDontAskOn]).toEqual([true, false]);
});

type Phone = Awaited<ReturnType<typeof openWithLook>>["ada"];
const having = (fields: Corvel) => (ada: Phone) => ada.corvelService.set(fields);

test.each<[string, (ada: Phone) => unknown]>([
  ["a password", having({ isPassCodeEnabled: true })],
  ["a mailed code", having({ isEnabledTwoFactor: true, is2FAVerified: false })],
  ["word from the server", having({ stealthWipeout: true })],
  ["a longer PIN", having({ digitPin: [..."258025"] })],
  ["a fingerprint", (ada) => ada.prefs.isBiometricEnabledForUnlock.set(true)],
  ["another theme", (ada) => ada.prefs.colorScheme.set("light")],
  ["another language", (ada) => ada.prefs.defaultLanguage.set("ar")],
  ["an account that is to go", (ada) => ada.prefs.REMOVAL_OWED.of(ada.userNumber).set(true)],
  ["nobody signed in", (ada) => ada.corvelService.clear()],
])("it doesn't with %s", async (_, change) => {
  const { ada, isDueIn } = await openWithLook();
  await change(ada);
  // Some of these changes touch only preferences, which the account record's subscription doesn't
  // report. Leaving the app makes the record be worked out again.
  ada.device.setAppState("background");
  expect(isDueIn(1000 * HOUR_MS)).toBe(false);
});

test("a page that is loaded for a sign-in begins with the pad, if the account's PIN has as many digits", async () => {
  const { ada, isDueIn } = await openWithLook();
  await ada.signoutProcess();
  const isDueFor = (pinLength?: number) => {
    ada.prefs.BEGINNING.set({ account: "200000000", pinLength });
    ada.noteNextLock();
    return isDueIn(0);
  };
  // Four digits match the five counts kept, six would need seven. Going back to 4 shows that a
  // refusal isn't final, and without a length there is no sign-in to go on with.
  expect([isDueFor(4), isDueFor(6), isDueFor(4), isDueFor()]).toEqual([true, false, true, false]);
});

test("what an account asks for besides its PIN holds if a full phone kept it there through a switch", async () => {
  const { ada } = await openWithLook();
  // The account is still signed in, so this note of another sign-in is ignored and its own demands
  // decide.
  ada.prefs.BEGINNING.set({ account: "200000000", pinLength: 4 });
  expect(ada.isPinAloneAsked()).toBe(true);
  await ada.corvelService.set({ stealthWipeout: true });
  expect(ada.isPinAloneAsked()).toBe(false);
});
