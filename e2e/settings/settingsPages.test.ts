/*
 * Checks that settings last: through restarts, on a second phone, through a kill in the middle of
 * saving, and over days without use. One table of switches drives setting, checking and resetting,
 * so a row added there is covered by all three. Two tests hold back or drop the server's traffic
 * by intercepting the PUT requests that carry a change. The last one moves the clocks of the test
 * process and of the browser, which have to be shifted separately by the same number of days.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { ECALLSTATES } from "@/wire/enums";
import { openWorld, type Phone } from "../harness";
import { enterPin, PIN, register, unlock } from "../steps/accounts";
import { leaveChat, messageRow, openChat, write } from "../steps/chats";
import { openAda, openFriends } from "../steps/friends";
import { dismiss, openSetting, returnWith, settingsList } from "../steps/settings";
import { signIn } from "../steps/signIn";

const DAY_MS = 86_400_000;

/**
 * Takes the last such button in the document, as a page underneath may still have its own.
 */
const back = (phone: Phone) => phone.page.getByRole("button", { name: "Back" }).last().click();
const switchOf = (phone: Phone, name: string) => phone.page.getByRole("switch", { name });

/** A switch that the server keeps, the page it stands on, and whether it begins switched on. */
const SWITCHES = [
  { page: "Chat privacy", name: "Hide my Quon" },
  { page: "Chat privacy", name: "Hide delivery" },
  { page: "Chat privacy", name: "Hide online and last seen" },
  { page: "Chat privacy", name: "Hide my name in notifications", isOnAtFirst: true },
  {
    page: "Notifications",
    subPage: "Message notifications",
    name: "Show notifications",
    isOnAtFirst: true,
  },
  { page: "Hide chats offline", name: "Hide chats offline", answer: "Yes" },
  { page: "Erase old messages", name: "Erase old messages", asksForPin: true },
] as const;

/**
 * A union of the exact rows, so asking whether a row has "subPage" or "answer" also tells the
 * compiler that it may be read.
 */
type Row = (typeof SWITCHES)[number];

async function openPageOf(phone: Phone, row: Row): Promise<void> {
  await openSetting(phone, row.page);
  if ("subPage" in row) await phone.tap(row.subPage);
}

async function leavePageOf(phone: Phone, row: Row): Promise<void> {
  await back(phone);
  if (!("subPage" in row)) return;
  // The inner page must be gone before the second press, or that press could hit its button again.
  await switchOf(phone, row.name).waitFor({ state: "detached" });
  await back(phone);
}

/** From the page that has the row. */
async function chooseSound(phone: Phone, row: string, sound: string): Promise<void> {
  // Matched by its beginning, because the row's button also carries the sound chosen so far.
  await phone.tap(new RegExp(`^${row}`));
  await phone.tap(sound);
  await phone.tap("Save");
  // The exact name fits the button in the list of sounds but not the row, which reads more than
  // the sound alone; once it's gone, the list has closed.
  await phone.page.getByRole("button", { name: sound, exact: true }).waitFor({ state: "detached" });
}

const slowDelivery = (phone: Phone) => phone.page.getByRole("button", { name: /^Slow/ });

/**
 * Expects each switch at the opposite of its first state, so it holds only after all of them have
 * been pressed once.
 */
async function expectSwitched(phone: Phone): Promise<void> {
  for (const row of SWITCHES) {
    await openPageOf(phone, row);
    // "Hide my Quon" begins off and must now read "true"; "Show notifications" begins on and must
    // read "false".
    const expected = "isOnAtFirst" in row ? "false" : "true";
    await expect.poll(() => switchOf(phone, row.name).getAttribute("aria-checked")).toBe(expected);
    await leavePageOf(phone, row);
  }
  await openSetting(phone, "Notifications");
  await expect.poll(() => slowDelivery(phone).getAttribute("aria-pressed")).toBe("true");
  await back(phone);
}

test("every switch stays as it was set, on this phone and on the next", async () => {
  const { world, ada: phone, adas: number } = await openAda();

  // Without a connection the server's settings move back, and say so.
  await openSetting(phone, "Chat privacy");
  await switchOf(phone, "Hide delivery").waitFor();
  // The press is made offline on purpose; after the message the switch has to be back at "false".
  await phone.cutNetwork();
  await switchOf(phone, "Hide delivery").click();
  await phone.page.getByRole("alertdialog").getByRole("button", { name: "OK" }).click();
  await expect
    .poll(() => switchOf(phone, "Hide delivery").getAttribute("aria-checked"))
    .toBe("false");
  await phone.restoreNetwork();
  await back(phone);

  for (const row of SWITCHES) {
    await openPageOf(phone, row);
    await switchOf(phone, row.name).click();
    if ("answer" in row) await phone.tap(row.answer);
    if ("asksForPin" in row) await enterPin(phone);
    const expected = "isOnAtFirst" in row ? "false" : "true";
    // Waits for the new state before leaving, so that the page isn't closed over an unfinished
    // change.
    await expect.poll(() => switchOf(phone, row.name).getAttribute("aria-checked")).toBe(expected);
    await leavePageOf(phone, row);
  }
  await openSetting(phone, "Notifications");
  const refused = phone.page.getByRole("button", { name: /^Notifications are off.*Turn on/ });
  await refused.waitFor();
  // As somebody does who goes to the browser's settings, which a headless one lacks.
  await phone.page.evaluate(() =>
    Object.defineProperty(Notification, "permission", { value: "granted" }),
  );
  // Hiding and coming back gives the app the occasion to notice the changed permission.
  await returnWith(phone, PIN);
  await refused.waitFor({ state: "detached" });
  // A headless browser has no push service either, and the person can be told so only once the lock has lifted.
  await phone.sees("push service doesn’t answer");
  await slowDelivery(phone).click();
  await phone.tap("Save");
  await settingsList(phone).waitFor();
  await chooseSound(phone, "Ringtone", "Metro");
  await openSetting(phone, "Notifications");
  await chooseSound(phone, "Message tone", "Harp");
  await back(phone);
  await openSetting(phone, "Who can contact you");
  await phone.page.getByRole("button", { name: /^Write to me/ }).click();
  await phone.tap("Others must ask first");
  await phone.tap("Save");
  await settingsList(phone).waitFor();

  // The restart shows what this phone has kept; the sign-in on another phone further down shows
  // what the server has.
  await phone.restart();
  await unlock(phone);
  await expectSwitched(phone);
  await openSetting(phone, "Ringtone");
  await phone.page.getByRole("button", { name: "Metro", pressed: true }).waitFor();
  await phone.tap("Cancel");
  await openSetting(phone, "Notifications");
  await phone.page.getByRole("button", { name: /^Message tone.*Harp/ }).waitFor();
  await back(phone);

  // While the switch is on, anybody who comes back is let in without a PIN.
  const dontAsk = switchOf(phone, "Don’t ask for PIN");
  await dontAsk.click();
  await enterPin(phone);
  await phone.page.getByRole("radiogroup", { name: "Don’t ask for PIN" }).waitFor();
  // No PIN is entered after this return, so the steps that follow work only if the app lets its
  // owner straight in.
  await phone.hide();
  await phone.bringBack();
  // Of a quick double change the switch takes only the first.
  await expect
    .poll(async () => {
      // Presses again in each round until the switch reads "false", since a press that comes too
      // early is ignored.
      if ((await dontAsk.getAttribute("aria-checked")) === "true") await dontAsk.click();
      return dontAsk.getAttribute("aria-checked");
    })
    .toBe("false");
  // With the switch off, the lock asks for the PIN again.
  await returnWith(phone, PIN);

  const next = await world.phone("phone-c");
  await signIn(next, number);
  await expectSwitched(next);
  await openSetting(next, "Who can contact you");
  await next.page.getByRole("button", { name: /^Write to me.*Others must ask first/ }).waitFor();
  await back(next);

  await openSetting(next, "Notifications");
  await next.tap("Message notifications");
  await next.tap("Reset notification settings");
  await next.tap("Reset");
  await dismiss(next, "Your notification settings are reset");
  for (const row of SWITCHES) {
    // The reset concerns the notification page alone, which is still open here, so the other rows
    // are passed over.
    if (row.page !== "Notifications") continue;
    // Back to the first state: "Show notifications" has isOnAtFirst, which gives "true".
    const initial = String("isOnAtFirst" in row);
    await expect.poll(() => switchOf(next, row.name).getAttribute("aria-checked")).toBe(initial);
  }
  await back(next);
  await expect.poll(() => slowDelivery(next).getAttribute("aria-pressed")).toBe("false");
});

test("a kill before the server's answer has come leaves page, phone and server at one", async () => {
  const world = await openWorld();
  const phone = await world.phone("phone-a");
  const number = await register(phone, "Ada");
  const profile = () => world.server.store.accounts.get(number).profile;

  // Lets the change reach the server but withholds the answer from the page, then kills the phone
  // and starts it again. The change is passed in as a function because the interception must be in
  // place before it's made.
  async function dieBeforeTheAnswer(change: () => Promise<void>): Promise<void> {
    const written = new Promise<void>((resolve) => {
      void phone.page.route(/\/users$/, async (route) => {
        // Requests of another kind go on as usual, so the page keeps working.
        if (route.request().method() !== "PUT") return route.fallback();
        // Node knows no names under localhost.
        const url = route.request().url().replace(phone.origin, world.server.url);
        // Sends the request and waits for the answer without handing it to the page, which
        // therefore never learns that it was saved.
        await route.fetch({ url });
        resolve();
      });
    });
    await change();
    // The server has answered by now, so the kill falls between its change and the phone's
    // knowledge of it.
    await written;
    await phone.kill();
    await phone.start();
    await unlock(phone);
  }

  await openSetting(phone, "Who can contact you");
  await dieBeforeTheAnswer(async () => {
    await phone.page.getByRole("button", { name: /^Write to me/ }).click();
    await phone.tap("My contacts");
    await phone.tap("Save");
  });
  await openSetting(phone, "Who can contact you");
  await phone.page.getByRole("button", { name: /^Write to me.*My contacts/ }).waitFor();
  await back(phone);

  await openSetting(phone, "Erase old messages");
  await dieBeforeTheAnswer(async () => {
    await switchOf(phone, "Erase old messages").click();
    await enterPin(phone);
  });
  await openSetting(phone, "Erase old messages");
  await expect
    .poll(() => switchOf(phone, "Erase old messages").getAttribute("aria-checked"))
    .toBe("true");
  // The pages above showed the phone's view; this compares it with the server's.
  expect(profile()).toMatchObject({ allowMessages: ECALLSTATES.FRIENDS, isPurge: true });
});

test("a page that was left while it saved takes no other along", async () => {
  const phone = await (await openWorld()).phone("phone-a");
  // `openAda` starts a phone, which then writes to the server by itself, and that would be held in place of the change.
  await register(phone, "Ada");
  // Holds the first PUT as a function that lets it go on later.
  const held: (() => Promise<void>)[] = [];
  await phone.page.route(/\/users$/, (route) => {
    // Only the first is held. Those of the switches below must pass, or they would never be saved.
    if (held.length > 0 || route.request().method() !== "PUT") return route.fallback();
    held.push(() => route.continue());
  });

  await openSetting(phone, "Who can contact you");
  await phone.page.getByRole("button", { name: /^Write to me/ }).click();
  await phone.tap("My contacts");
  await phone.tap("Save");
  // Waits until the save is really on its way, so that the page is left in the middle of it.
  await expect.poll(() => held.length).toBe(1);
  await back(phone);
  await openSetting(phone, "Chat privacy");
  await switchOf(phone, "Hide delivery").waitFor();
  // Finishes the old page's save while another page is open; if that closed the page in front, the
  // switches below couldn't be pressed.
  await held[0]?.();
  // Two, since one switch overlooks a second press that follows at once.
  for (const name of ["Hide delivery", "Hide my Quon"]) {
    await switchOf(phone, name).click();
    await expect.poll(() => switchOf(phone, name).getAttribute("aria-checked")).toBe("true");
  }
});

test("self-destruct erases what was there a week after the last use, and nothing that came since", async () => {
  // Registered at the start, so the real clock returns even if a step fails.
  onTestFinished(() => void vi.useRealTimers());
  const { ada, ben } = await openFriends();
  ada.expectNetworkErrors();
  await openChat(ada, "Ben");
  await write(ada, "Last week");
  await openChat(ben, "Ada");
  await messageRow(ben, "Last week").waitFor();
  await leaveChat(ada);
  // Read while the account is still there, since the sign-in at the end needs the number after
  // everything has been erased.
  const shown = await ada.page.getByTestId("accountSwitch").locator(".quon").textContent();

  await openSetting(ada, "Self-destruct");
  const isOn = switchOf(ada, "Self-destruct");
  await isOn.click();
  await ada.tap("Confirm");
  await ada.sees("The time starts at 30 days");
  await ada.tap("Confirm");
  await enterPin(ada, PIN);
  await expect.poll(() => isOn.getAttribute("aria-checked")).toBe("true");
  await back(ada);
  await openSetting(ada, "Self-destruct");
  await ada.tap("7 days");
  await enterPin(ada, PIN);
  await ada.page.getByRole("button", { name: /^7 days.*Selected/ }).waitFor();
  await expect
    .poll(() => ada.page.evaluate(() => navigator.serviceWorker.controller !== null))
    .toBe(true);
  const begun = Date.now();
  // Moves the clock of this process first, and then that of the page. The script has to be added
  // before the app opens, so that its first reading of the time is already late.
  async function startAfter(days: number): Promise<void> {
    vi.setSystemTime(begun + days * DAY_MS);
    await ada.switchOn();
    // The original function is kept and the days are added to it, so time goes on running.
    await ada.page.addInitScript((late) => {
      const { now } = Date;
      Date.now = () => now() + late;
    }, days * DAY_MS);
    await ada.open();
  }

  // A window that stays open is in use as well, and may end without a word.
  vi.setSystemTime(begun + 6 * DAY_MS);
  // The open page needs its clock moved by hand, as a script added for later loads wouldn't touch
  // it. The press on the pointer counts as use on day 6.
  await ada.page.evaluate((late) => {
    const { now } = Date;
    Date.now = () => now() + late;
    dispatchEvent(new Event("pointerdown"));
  }, 6 * DAY_MS);
  // To the phone, it has slept for so long.
  await ada.page.getByTestId("pinComponent_View_1").waitFor();
  await ada.kill();
  // Day 8 is two days after the last use, fewer than the seven allowed, so the usual lock appears.
  // Nobody unlocks it, and that start doesn't count as use.
  await startAfter(8);
  await ada.page.getByTestId("pinComponent_View_1").waitFor();
  await ada.kill();
  // Sent on day 8 while the phone is off, so it's newer than the last use and must survive.
  await write(ben, "While you were away");

  ada.line.swallow("both");
  // Day 14 is eight days after the use on day 6, so the time is up; had the start on day 8
  // counted, it would be only six.
  await startAfter(14);
  await ada.sees("Self-destruct is due");
  await ada.kill();
  ada.line.restore();
  // The same day once more, now with a connection, and the erasing goes through.
  await startAfter(14);
  await ada.sees(/went unused for the time you set/);
  await ada.tap("OK");

  // Drops the spaces with which the number is shown, so "123 456 789" would become "123456789".
  await signIn(ada, shown?.replace(/\D/g, "") ?? "");
  await openChat(ada, "Ben");
  await messageRow(ada, "While you were away").waitFor();
  // This message is from day 0, before the last use, so it must be gone while the later one is
  // still there.
  expect(await messageRow(ada, "Last week").count()).toBe(0);
});
