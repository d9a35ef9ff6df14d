import { setTimeout as delay } from "node:timers/promises";
import { expect, test } from "vitest";
import { BLANK_PATH, openWorld, type Phone } from "../harness";
import { frontScreen, PIN, register, unlock } from "../steps/accounts";
import { chatScreen, enterChat, openChat, write } from "../steps/chats";
import { contactRow, openAda } from "../steps/friends";
import { openSetting, openSettings } from "../steps/settings";
import { signOut } from "../steps/signIn";

const probe = new URL("../probes/signin.probe.ts", import.meta.url);
const early = (phone: Phone) => phone.page.locator("#early-pad");

const isKept = (phone: Phone) =>
  phone.page.evaluate(() => localStorage.getItem("opening") !== null);

const isDueLater = (phone: Phone) =>
  phone.page.evaluate(
    () => JSON.parse(localStorage.getItem("opening") ?? "{}").dueFrom > Date.now(),
  );

/** Where everything stands that can be seen or pressed, but for the account's name and picture. */
const layoutOf = (phone: Phone) =>
  phone.page
    .locator('[role="dialog"]')
    .last()
    .evaluate((lock) => {
      // A key that was just pressed still fades.
      for (const change of lock.getAnimations({ subtree: true })) {
        if (change instanceof CSSTransition) change.finish();
      }
      const parts = lock.querySelectorAll("h1, p, small, button, fieldset, [role=status]");
      return [...parts].map((part) => {
        const { x, y, width, height } = part.getBoundingClientRect();
        const { color, font, opacity, backgroundColor } = getComputedStyle(part);
        return [part.textContent, x, y, width, height, color, font, opacity, backgroundColor];
      });
    });

/** What a screen reader says of the lock after its name. */
const descriptionOf = ({ page }: Phone) =>
  page
    .getByTestId("pinComponent_AnimatedView_1")
    .evaluate((lock) => lock.ariaDescribedByElements?.map((it) => it.textContent).join(" "));

/** The next start gets no further than to the database until the returned function is called. */
async function holdDatabase(phone: Phone): Promise<() => Promise<void>> {
  await phone.open(BLANK_PATH);
  const holder = await phone.openSecondTab(BLANK_PATH);
  await holder.evaluate(
    () =>
      new Promise<void>((held) => {
        void navigator.locks.request("yarvo-database", () => {
          held();
          return new Promise(() => {});
        });
      }),
  );
  return () => holder.close();
}

/** A phone that shows the pad at its next start, and the number of its account. */
async function openLocked(): Promise<{ phone: Phone; number: string }> {
  const world = await openWorld({ probe });
  const phone = await world.phone("phone-a", { size: "small", theme: "light" });
  const number = await register(phone, "Marguerite");
  await phone.restart();
  await unlock(phone);
  await expect.poll(() => isKept(phone)).toBe(true);
  return { phone, number };
}

async function startHeld(
  phone: Phone,
  prepare?: (phone: Phone) => Promise<unknown>,
): Promise<() => Promise<void>> {
  await phone.stop();
  await phone.switchOn();
  await prepare?.(phone);
  const release = await holdDatabase(phone);
  await phone.open();
  return release;
}

test("a start takes the PIN before the lock is there, on a pad that looks the same and names nobody", async () => {
  const { phone, number } = await openLocked();
  const release = await startHeld(phone);
  await early(phone).getByRole("button", { name: "9", exact: true }).click();
  await phone.page.keyboard.press("Backspace");
  const layout = await layoutOf(phone);
  expect(await early(phone).innerHTML()).not.toMatch(new RegExp(`Marguerite|${number.slice(-3)}`));
  await phone.page.keyboard.type(PIN.slice(0, 2));

  await release();
  const lock = phone.page.getByTestId("pinComponent_View_1");
  await lock.getByText("Marguerite").waitFor();
  expect(await descriptionOf(phone)).toContain("Marguerite");
  expect(await early(phone).count()).toBe(0);
  await lock.getByText("Digits entered: 2 of 4").waitFor({ state: "attached" });
  for (let digit = 0; digit < 2; digit++) await phone.page.keyboard.press("Backspace");
  expect(await layoutOf(phone)).toEqual(layout);
  await phone.page.keyboard.type(PIN);
  await frontScreen(phone, "messages").waitFor();
});

/** What is typed isn't judged until the returned function is called. */
async function holdJudging({ page }: Phone): Promise<() => Promise<void>> {
  const held = await page.evaluateHandle((lock) => {
    let resolve = () => {};
    const released = new Promise<void>((done) => {
      resolve = done;
    });
    const digest = crypto.subtle.digest.bind(crypto.subtle);
    crypto.subtle.digest = async (...given) => {
      if (document.querySelector(lock)) await released;
      return digest(...given);
    };
    return { resolve };
  }, '[data-testid="pinComponent_AnimatedView_1"]');
  return () => held.evaluate(({ resolve }) => resolve());
}

test("a PIN that takes long to judge shows on the lock itself, and opens nothing for whoever comes back", async () => {
  const { phone } = await openLocked();
  const release = await startHeld(phone);
  await early(phone).getByRole("button", { name: "9", exact: true }).waitFor();
  await phone.page.keyboard.type(PIN);
  const judge = await holdJudging(phone);
  await release();

  const lock = phone.page.getByTestId("pinComponent_AnimatedView_1");
  await lock.getByText("Digits entered: 4 of 4").waitFor({ state: "attached" });
  expect(await lock.evaluate((it) => it.contains(document.activeElement))).toBe(true);
  await phone.hide();
  await phone.bringBack();
  await lock.getByText("Digits entered: 0 of 4").waitFor({ state: "attached" });
  await judge();
  await lock.locator("fieldset:not([data-resting])").waitFor();
  await phone.page.keyboard.type(PIN);
  await frontScreen(phone, "messages").waitFor();
});

test("a PIN that was typed whole on that pad opens the chats, or counts as wrong", async () => {
  const { phone } = await openLocked();
  let release = await startHeld(phone);
  await early(phone).getByRole("button", { name: "9", exact: true }).waitFor();
  await phone.page.keyboard.type("9999");
  // Longer than the pause that ends what somebody types on.
  await delay(1000);
  await release();
  await phone.sees("Wrong PIN. 3 tries left.");
  expect(await early(phone).count()).toBe(0);
  await phone.page.getByTestId("pinComponent_View_1").getByText("Marguerite").waitFor();
  await phone.page.keyboard.type(PIN);
  await frontScreen(phone, "messages").waitFor();

  release = await startHeld(phone);
  await early(phone).getByRole("button", { name: "9", exact: true }).waitFor();
  await phone.page.keyboard.type(PIN);
  await release();
  await frontScreen(phone, "messages").waitFor();
  await phone.page.locator('[role="dialog"]').waitFor({ state: "detached" });
  expect(await early(phone).count()).toBe(0);
});

/** Browsers write it down seconds later, so a kill may leave the one from before `step`. */
async function keepPadThrough(phone: Phone, step: () => Promise<unknown>): Promise<() => unknown> {
  const kept = () => phone.page.evaluate(() => localStorage.getItem("opening") ?? "");
  const before = await kept();
  await step();
  await expect.poll(kept).not.toBe(before);
  await phone.page.evaluate((value) => localStorage.setItem("opening", value), before);
  return async () => (await kept()) !== before;
}

test("a pad that a kill has left to a phone that is logged out goes with the next start", async () => {
  const { phone } = await openLocked();
  const isGone = await keepPadThrough(phone, () => signOut(phone));
  await phone.restart();
  await expect.poll(isGone).toBe(true);
});

test("a pad goes with the next start once the browser has cleared the account away for want of space", async () => {
  const { phone } = await openLocked();
  await phone.open(BLANK_PATH);
  await phone.page.evaluate(async () => {
    for (const { name = "" } of await indexedDB.databases()) {
      await new Promise((resolve) => {
        indexedDB.deleteDatabase(name).onsuccess = resolve;
      });
    }
  });
  await phone.restart();
  await expect.poll(() => isKept(phone)).toBe(false);
});

test("a pad that a kill has left ahead of another page passes on the PIN that was typed there", async () => {
  const { phone, number } = await openLocked();
  await keepPadThrough(phone, async () => {
    await signOut(phone);
    await phone.probe<typeof import("../probes/signin.probe")>().switchTo(number);
    await frontScreen(phone, "verifyPin").waitFor();
  });
  const release = await startHeld(phone);
  await early(phone).getByRole("button", { name: "9", exact: true }).waitFor();
  await phone.page.keyboard.type(PIN);
  await release();
  await frontScreen(phone, "messages").waitFor();
});

/** What follows the chat list's first frame waits for seconds, as on a cheap phone. */
const holdWhatFollows = ({ page }: Phone) =>
  page.addInitScript(() => {
    const next = requestAnimationFrame;
    const isListShown = () => document.querySelector('[data-testid^="chatRow_"]') !== null;
    globalThis.requestAnimationFrame = (draw) =>
      next((time) => (isListShown() ? setTimeout(draw, 2000, time) : draw(time)));
  });

test("the list that this PIN opens ahead of the rest tells the time as its phone does, locks when it is left, and a tap there waits for its chat", async () => {
  const { ada } = await openAda();
  // Past midnight, the row would name a day.
  await openChat(ada, "Ben");
  await write(ada, "Now");
  await ada.restart();
  await unlock(ada);
  await expect.poll(() => isKept(ada)).toBe(true);

  const release = await startHeld(ada, async ({ page }) => {
    await page.addInitScript(() => {
      Object.defineProperty(navigator, "language", { value: "en-US" });
    });
    await holdWhatFollows(ada);
  });
  await early(ada).getByRole("button", { name: "9", exact: true }).waitFor();
  await ada.page.keyboard.type(PIN);
  await release();
  const row = ada.page.locator('[data-testid^="chatRow_"]', { hasText: "Ben" });
  await row.waitFor();
  expect(await row.textContent()).toMatch(/\d:\d\d [AP]M/);
  await ada.hide();
  expect(await row.count()).toBe(0);
  await ada.bringBack();
  await unlock(ada);
  await row.click();
  await enterChat(ada);
});

test("of two chats that are tapped before either can open, the last one does", async () => {
  const { ada } = await openAda();
  await ada.restart();
  await unlock(ada);
  await expect.poll(() => isKept(ada)).toBe(true);
  const release = await startHeld(ada, holdWhatFollows);
  await early(ada).getByRole("button", { name: "9", exact: true }).waitFor();
  await ada.page.keyboard.type(PIN);
  await release();
  const rows = ada.page.locator('[data-testid^="chatRow_"]');
  const bens = await rows.filter({ hasText: "Ben" }).elementHandle();
  const other = rows.filter({ hasNotText: "Ben" }).first();
  // In one go: on a busy machine the first could open in between.
  const pressed = await other.evaluate((row: HTMLElement, next) => {
    row.click();
    (next as HTMLElement).click();
    return [...document.querySelectorAll("[data-pressed]")].map(({ textContent }) => textContent);
  }, bens);
  expect(pressed).toEqual([expect.stringContaining("Ben")]);
  await enterChat(ada);
  await chatScreen(ada).getByRole("heading", { name: "Ben" }).waitFor();
});

test("a chat that is tapped before it can open stays shut for whoever has gone on to another tab", async () => {
  const { ada, bens } = await openAda();
  await ada.restart();
  await unlock(ada);
  await expect.poll(() => isKept(ada)).toBe(true);
  const release = await startHeld(ada, holdWhatFollows);
  await early(ada).getByRole("button", { name: "9", exact: true }).waitFor();
  await ada.page.keyboard.type(PIN);
  await release();
  const row = ada.page.locator('[data-testid^="chatRow_"]', { hasNotText: "Ben" }).first();
  // In one go: a busy machine could show the chat in between, and nobody taps a tab behind it.
  await row.evaluate((it: HTMLElement) => {
    it.click();
    document.querySelector<HTMLElement>('[data-testid="tab_friendsNRequests"]')?.click();
  });
  await contactRow(ada, { name: "Ben", number: bens }).waitFor();
  await openChat(ada, "Ben");
  await chatScreen(ada).getByRole("heading", { name: "Ben" }).waitFor();
});

/** Has what follows the chat list wait for a file that isn't there, or takes it from the phone, which then asks for it anew. */
const changeEngines = ({ page }: Phone, isBroken: boolean) =>
  page.evaluate(async (isBrokenNow) => {
    for (const name of await caches.keys()) {
      const cache = await caches.open(name);
      for (const { url } of await cache.keys()) {
        if (!/\/engines-.*\.js$/.test(url)) continue;
        await cache.delete(url, { ignoreVary: true });
        const headers = { "Content-Type": "text/javascript" };
        if (isBrokenNow) await cache.put(url, new Response('import "/gone.js";', { headers }));
      }
    }
  }, isBroken);

test("a start that gets no further than the lock says so until it is tried again", async () => {
  const { ada } = await openAda();
  ada.expectErrors(/gone\.js|dynamically imported module|did not load/);
  // A browser that has run them would take them from its memory.
  await ada.stop();
  await ada.switchOn();
  await ada.open(BLANK_PATH);
  await changeEngines(ada, true);
  const release = ada.line.hold("down");
  await ada.open();
  await ada.page.getByTestId("pinComponent_View_1").waitFor();
  // The list and the other tabs are drawn behind the lock, and fail as well.
  await delay(2000);
  release();
  const tryAgain = ada.page.locator("#splash").getByRole("button", { name: "Try again" });
  await tryAgain.waitFor();
  await delay(2000);
  await changeEngines(ada, false);
  await tryAgain.click();
  await unlock(ada);
  await frontScreen(ada, "messages").waitFor();
});

test("while the PIN isn't asked for, a start shows the chats with their last words ahead of all else", async () => {
  const { ada } = await openAda();
  ada.expectErrors(/gone\.js|dynamically imported module|did not load/);
  await openChat(ada, "Ben");
  await write(ada, "At the pier");
  await ada.restart();
  await unlock(ada, PIN, true);
  await expect.poll(() => isDueLater(ada)).toBe(true);

  await ada.stop();
  await ada.switchOn();
  await ada.open(BLANK_PATH);
  await changeEngines(ada, true);
  await ada.open();
  const row = ada.page.locator('[data-testid^="chatRow_"]', { hasText: "At the pier" });
  await row.waitFor({ state: "attached" });
  const tryAgain = ada.page.locator("#splash").getByRole("button", { name: "Try again" });
  await tryAgain.waitFor();
  await changeEngines(ada, false);
  await tryAgain.click();
  await row.click();
  await enterChat(ada);
});

/** What the service worker leaves for the page that it opens. */
const tapNotificationOf = ({ page }: Phone, to: string, chatId: string) =>
  page.evaluate(
    async (push) => {
      const cache = await caches.open("pushes");
      await cache.put("/push-tap", new Response(JSON.stringify(push)));
    },
    { to, chatId, pushToken: `CHAT_${chatId}` },
  );

/** Notes, in their order, all screens that somebody sees from the next page on. */
const noteScreens = ({ page }: Phone) =>
  page.addInitScript(() => {
    const seen: (string | undefined)[] = [];
    Object.assign(globalThis, { screensSeen: seen });
    const covers = ["#splash", "#early-pad", '[data-testid="pinComponent_AnimatedView_1"]'];
    const isCovering = (cover: string) => {
      const element = document.querySelector(`${cover}:not([data-closing])`);
      return element?.checkVisibility() ?? false;
    };
    requestAnimationFrame(function look() {
      requestAnimationFrame(look);
      const front = document.querySelector<HTMLElement>('[data-position="front"]');
      if (!front || covers.some(isCovering)) return;
      if (seen.at(-1) !== front.dataset.route) seen.push(front.dataset.route);
    });
  });

const screensSeen = ({ page }: Phone) =>
  page.evaluate((): string[] => Reflect.get(globalThis, "screensSeen"));

/** Ada has a chat with Ben, and is asked for the PIN at the next start, or isn't. */
async function openNotified({ isAsked }: { isAsked: boolean }) {
  const { ada, adas } = await openAda();
  await openChat(ada, "Ben");
  await ada.restart();
  await unlock(ada, PIN, !isAsked);
  const row = ada.page.locator('[data-testid^="chatRow_"]', { hasText: "Ben" });
  const chatId = (await row.getAttribute("data-testid"))?.replace("chatRow_", "") ?? "";
  await expect.poll(() => (isAsked ? isKept(ada) : isDueLater(ada))).toBe(true);
  return { ada, adas, chatId };
}

test("while the PIN isn't asked for, the chat of a tapped notification is the first screen", async () => {
  const { ada, adas, chatId } = await openNotified({ isAsked: false });
  await ada.open(BLANK_PATH);
  await tapNotificationOf(ada, adas, chatId);
  await noteScreens(ada);
  await ada.open();
  await chatScreen(ada).getByRole("button", { name: /^Back/ }).click();
  await frontScreen(ada, "messages").waitFor();
  await expect.poll(() => screensSeen(ada)).toEqual(["chat", "messages"]);

  // It leads nowhere, and the list is there all the same.
  await ada.open(BLANK_PATH);
  await tapNotificationOf(ada, adas, "chat_room_000000001_000000002");
  await ada.open();
  await expect.poll(() => screensSeen(ada)).toEqual(["messages"]);
});

test("the lock stays until the chat of a tapped notification is there, whether the PIN is typed ahead or later", async () => {
  const { ada, adas, chatId } = await openNotified({ isAsked: true });
  const release = await startHeld(ada, async () => {
    await ada.open(BLANK_PATH);
    await tapNotificationOf(ada, adas, chatId);
    await noteScreens(ada);
  });
  await early(ada).getByRole("button", { name: "9", exact: true }).waitFor();
  await ada.page.keyboard.type(PIN);
  await release();
  await chatScreen(ada).getByRole("button", { name: /^Back/ }).click();
  await expect.poll(() => screensSeen(ada)).toEqual(["chat", "messages"]);

  await ada.open(BLANK_PATH);
  await tapNotificationOf(ada, adas, chatId);
  await ada.open();
  // What a start brings has come by then.
  await delay(3000);
  await unlock(ada);
  await chatScreen(ada).getByRole("button", { name: /^Back/ }).click();
  await expect.poll(() => screensSeen(ada)).toEqual(["chat", "messages"]);
});

/** How far down the title, the dots and the keys are. */
const heightsOf = ({ page }: Phone) =>
  page.evaluate(() =>
    [...document.querySelectorAll("h1, [style*=--digits], fieldset")]
      .filter((part) => part.checkVisibility())
      .map((part) => part.getBoundingClientRect().top),
  );

test("whoever switches accounts types the PIN while the other one is still being signed in", async () => {
  const { phone } = await openLocked();
  await openSetting(phone, "Switch account");
  await phone.tap("Add another Quon");
  await register(phone, "Cleo", "1357");
  await openSetting(phone, "Switch account");
  const accounts = phone.page.getByTestId("modal_SlideUpPanel").getByRole("listitem");
  const leaving = phone.page.waitForEvent("framenavigated");
  await accounts.filter({ hasText: "Marguerite" }).getByRole("button").first().click();
  await leaving;
  const release = phone.line.hold("down");
  await early(phone).getByRole("button", { name: "9", exact: true }).waitFor();
  // That choice isn't offered where the server judges the PIN.
  expect(await early(phone).getByRole("switch").isVisible()).toBe(false);
  await phone.page.keyboard.type(PIN.slice(0, 2));
  const heights = await heightsOf(phone);
  release();
  await frontScreen(phone, "verifyPin").getByText("Marguerite").waitFor();
  expect(await heightsOf(phone)).toEqual(heights);
  await phone.page.keyboard.type(PIN.slice(2));
  await frontScreen(phone, "messages").waitFor();
  await openSettings(phone);
  await phone.sees("Marguerite");
});
