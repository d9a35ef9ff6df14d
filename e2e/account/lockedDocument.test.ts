/*
 * Checks that a closed app gives away nothing of the account, in what the document holds, prints,
 * saves or tells the system's media controls. Several tests first make sure that a secret can be
 * found while the app is open, then close it by hiding, a lost line or a call, and look again.
 * everywhere takes one look at the page as it stands, while filmClosedChat and watchDocument run
 * inside the page and keep what showed for a moment, to be read from globalThis later.
 */
import { openChatter, say } from "@testing/phones/chatting";
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { formatNumber } from "@/wire/numbers";
import { openWorld, type Phone } from "../harness";
import { enterPin, frontScreen, register, unlock } from "../steps/accounts";
import { callGone, callScreen, callsOn, openCallers } from "../steps/calls";
import {
  chatScreen,
  messageField,
  messageRow,
  openChat,
  switchOfflineLock,
  write,
} from "../steps/chats";
import { addFriend, openAda } from "../steps/friends";
import { bubble, chooseAction, overlay } from "../steps/messageActions";
import { attach, fixture, pick } from "../steps/picking";
import { openSettings, setDecoyPin, settingsList } from "../steps/settings";

/** By then a start has made all ready that it can. */
const READY_MS = 4000;
const OPENS_WITHIN_MS = 500;

/**
 * innerText follows the styles in force, so under print media it gives what would land on paper.
 * The media must be reset before saved takes its copy.
 */
async function printed(page: Page): Promise<string> {
  await page.emulateMedia({ media: "print" });
  const text = await page.locator("body").innerText();
  await page.emulateMedia({ media: null });
  return text;
}

/** The page as "Save page" stores it, with what it has drawn outside its elements. */
async function saved(page: Page): Promise<string> {
  const devtools = await page.context().newCDPSession(page);
  const { data } = await devtools.send("Page.captureSnapshot", { format: "mhtml" });
  // The copy is quoted-printable, which breaks long lines with an equals sign; joined again,
  // "marzi=" and "pan" on the next line are found as marzipan.
  return data.replaceAll("=\r\n", "");
}

async function everywhere({ page }: Phone): Promise<string> {
  const source = await page.evaluate(() => {
    const systemsOwn = navigator.mediaSession.metadata?.title;
    return document.documentElement.outerHTML + document.title + systemsOwn;
  });
  // outerHTML writes a no-break space as an entity, which would hide a number that is grouped with
  // such spaces.
  return source.replaceAll("&nbsp;", "\u00a0") + (await printed(page)) + (await saved(page));
}

/** Ada's phone, and a friend who has written to her. */
async function openWithFriend() {
  const world = await openWorld();
  const ada = await world.phone("phone-a");
  const userNumber = await register(ada, "Ada");
  const ben = await openChatter(world.server, "Ben");
  await ben.apiService.addFriend({ friendNumber: userNumber, friendName: "Ada" });
  await addFriend(ada, { name: "Benjamin", number: ben.userNumber }, { askBack: false });
  // Ben's own fields with Ada's number laid over them make the one to whom he writes.
  const write = (text: string) => say(ben, { ...ben, userNumber }, text);
  await write("marzipan");
  return { ada, ben, write };
}

test("a lock leaves nothing of the account in the document, and all is back where it was", async () => {
  const { ada, ben, write } = await openWithFriend();
  for (let line = 1; line <= 40; line++) await write(`marzipan ${line}`);
  const secrets = ["marzipan", "Benjamin", ben.userNumber, formatNumber(ben.userNumber), "blob:"];
  // Returns the secrets it found, so a failing check names them.
  const told = async () => {
    const text = await everywhere(ada);
    return secrets.filter((secret) => text.includes(secret));
  };

  await openSettings(ada);
  const depth = () => settingsList(ada).evaluate(({ scrollTop }) => scrollTop);
  await settingsList(ada).evaluate((list) => list.scrollTo({ top: 150 }));
  expect(await depth()).toBe(150);
  await openChat(ada, "Benjamin");
  await switchOfflineLock(ada);
  await messageField(ada).fill("marzipan, as a draft");
  await messageRow(ada, "marzipan 20").scrollIntoViewIfNeeded();
  const place = () =>
    messageRow(ada, "marzipan 20").evaluate((row) => row.getBoundingClientRect().y);
  // Two measurements in a row must agree, which shows that scrolling has ended, before the place
  // is taken for comparison.
  await expect.poll(async () => Math.abs((await place()) - (await place()))).toBe(0);
  const before = await place();
  // Shows that the search does find the word, without which the empty lists below would prove
  // nothing.
  expect(await told()).toContain("marzipan");

  await ada.hide();
  expect(await told()).toEqual([]);
  await write("marzipan 41");
  await ada.bringBack();
  expect(await told()).toEqual([]);

  await unlock(ada);
  await chatScreen(ada).waitFor();
  // The row must be at the same height to the pixel, though message 41 has joined the list
  // meanwhile.
  await expect.poll(place).toBe(before);
  expect(await messageField(ada).inputValue()).toBe("marzipan, as a draft");
  await expect.poll(depth).toBe(150);

  await ada.hide();
  await ada.cutNetwork();
  await ada.bringBack();
  await unlock(ada);
  await ada.sees("Offline lock is on");
  expect(await everywhere(ada)).not.toContain("marzipan");
  await ada.restoreNetwork();
  await expect.poll(place).toBe(before);

  // Whoever was writing as the line went writes on.
  await messageField(ada).focus();
  await ada.cutNetwork();
  await ada.sees("Offline lock is on");
  await ada.restoreNetwork();
  // and() narrows the field to the focused element, so this waits until the focus has come back by
  // itself.
  await messageField(ada).and(ada.page.locator(":focus")).waitFor();
});

/** Runs in the page: looks at each picture that it draws while the chat is closed. */
function filmClosedChat(secret: string): void {
  function film(): void {
    const isClosed = document.querySelector('[data-testid="offlineLockedChat"]') !== null;
    const isSeen = document.documentElement.outerHTML.includes(secret);
    // Set at the first such frame and not cleared, so a later look can't miss it; undefined means
    // it didn't happen.
    if (isClosed && isSeen) Object.assign(globalThis, { wasSeenClosed: true });
    requestAnimationFrame(film);
  }
  film();
}

test("an offline lock takes at once whatever was opened from a message", async () => {
  const { ada } = await openAda({ ada: { realMotion: true } });
  const { page } = ada;
  await openChat(ada, "Ben");
  await write(ada, "marzipan");
  const buffer = Buffer.from("More marzipan");
  await attach(ada, "Document", { name: "recipe.txt", mimeType: "", buffer });
  await ada.tap("Send");
  await switchOfflineLock(ada);

  const openers = new Map([
    ["the file", () => bubble(ada, "recipe.txt").getByText("TXT", { exact: true }).click()],
    ["a text to forward", () => chooseAction(ada, "marzipan", "Forward")],
  ]);
  await bubble(ada, "recipe.txt").click({ button: "right" });
  // Takes the names from the menu itself, so a new action is tried without a change here.
  for (const name of await overlay(ada).getByRole("menuitem").allTextContents()) {
    openers.set(name, () => chooseAction(ada, "recipe.txt", name));
  }
  await page.keyboard.press("Escape");
  await overlay(ada).waitFor({ state: "detached" });

  const modal = page.locator('[data-testid^="modal_"]');
  const opening: string[] = [];
  for (const [name, open] of openers) {
    await open();
    // Some actions open no modal, and nothing would tell the end of a wait for one, so the time is
    // fixed.
    await page.waitForTimeout(OPENS_WITHIN_MS);
    if (await modal.count()) {
      opening.push(name);
      await page.evaluate(filmClosedChat, "marzipan");
      await ada.cutNetwork();
      await ada.sees("Offline lock is on");
      // What holds the words unseen could still send them to another chat.
      expect(await modal.count(), name).toBe(0);
      await page.waitForTimeout(OPENS_WITHIN_MS);
      expect(await page.evaluate("globalThis.wasSeenClosed"), name).toBeUndefined();
      await ada.restoreNetwork();
    }
    // Loading anew ends the filming with its page and closes whatever the action left open.
    await ada.open();
    await unlock(ada);
    await openChat(ada, "Ben");
  }
  // Also guards the loop itself: if nothing opened, no check above would have run. An action that
  // gains a modal has to be added here, in menu order.
  expect(opening).toEqual(["the file", "a text to forward", "Forward", "Message info"]);
});

/** Runs in the page, ahead of all that is its own. Notes what stands in the document if only for a moment. */
function watchDocument(secrets: string[]): void {
  const seen = new Set<string>();
  Object.assign(globalThis, { seenInDocument: seen });
  new MutationObserver((changes) => {
    // Changes are reported even for a node that was removed again in the same task, since its
    // record still holds the node.
    for (const node of changes.flatMap(({ addedNodes }) => [...addedNodes])) {
      const source = node instanceof Element ? node.outerHTML : (node.textContent ?? "");
      for (const secret of secrets) if (source.includes(secret)) seen.add(secret);
    }
  }).observe(document, { childList: true, subtree: true });
}

test("the list that a start draws behind its lock is never in the document, and has what came meanwhile", async () => {
  const { ada, ben, write } = await openWithFriend();
  await ada.stop();
  await ada.switchOn();
  // Has to come before the page opens, as init scripts run at the next load.
  await ada.page.addInitScript(watchDocument, ["marzipan", "Benjamin", ben.userNumber]);
  await ada.open();
  const lock = ada.page.getByTestId("pinComponent_View_1");
  await lock.waitFor();
  const seen = () => ada.page.evaluate("[...seenInDocument]");
  await write("more marzipan");
  await ada.page.waitForTimeout(READY_MS);
  expect(await seen()).toEqual([]);

  await unlock(ada);
  await ada.page.getByText("more marzipan").waitFor();
  // The same watch sees the word once the list is allowed in, so its silence before meant
  // something.
  expect(await seen()).toContain("marzipan");
});

test("whoever types the decoy PIN and isn't to be asked again finds the empty app, also after a reload", async () => {
  const { ada, ben, write } = await openWithFriend();
  const { page } = ada;
  const DECOY = "1112";
  await setDecoyPin(ada, DECOY);
  await ada.hide();
  await ada.bringBack();
  const lock = page.getByTestId("pinComponent_View_1");
  await unlock(ada, DECOY, true);
  const screen = frontScreen(ada, "messages");
  await page.waitForTimeout(READY_MS);
  // Taken once the decoy's screen has settled, as the pattern for both returns.
  const empty = await screen.innerText();

  const telling = ["marzipan", "Benjamin", ben.userNumber, "pinComponent", "early-pad"];
  // Takes effect with the reload, not in the page that is open now, so the first way back is
  // judged by its screen alone. pinComponent is part of the lock's test id, which mustn't flash up
  // either.
  await page.addInitScript(watchDocument, telling);
  await write("more marzipan");
  for (const comeBack of [() => ada.bringBack(), () => page.reload()]) {
    await ada.hide();
    await comeBack();
    await screen.waitFor();
    await page.waitForTimeout(READY_MS);
    expect([await lock.count(), await screen.innerText()]).toEqual([0, empty]);
  }
  expect(await page.evaluate("[...seenInDocument]")).toEqual([]);

  await openSettings(ada);
  const dontAsk = page.getByRole("switch", { name: "Don’t ask for PIN" });
  expect(await dontAsk.isChecked()).toBe(true);
  await dontAsk.uncheck();
  await ada.hide();
  await ada.bringBack();
  // enterPin without a PIN of its own types the real one, which opens the account that went on
  // receiving.
  await enterPin(ada);
  await page.getByText("more marzipan").waitFor();
});

test("an app that is left at its picker for days is locked, and what was picked comes after the PIN", async () => {
  const { ada } = await openWithFriend();
  await openChat(ada, "Benjamin");
  await ada.tap("Attach");
  async function leaveAtPicker(): Promise<void> {
    await ada.page.getByText("Photos", { exact: true }).click();
    await ada.hide();
    await ada.page.evaluate(() => {
      // The old function is kept, as calling Date.now inside would recurse. Two days of 86,400,000
      // ms are added; timers go on at their usual pace.
      const { now } = Date;
      Date.now = () => now() + 2 * 86_400_000;
    });
    await ada.bringBack();
    await ada.page.getByTestId("pinComponent_View_1").waitFor();
  }
  await pick(ada, leaveAtPicker, [fixture("sideways.jpg")]);
  await unlock(ada);
  await ada.page.getByTestId("modal_ChatImageModal").waitFor();
});

test("a call behind the lock names nobody, whether it goes on or has ended", async () => {
  const { ada, ben, adas, bens } = await openCallers();
  const isNamed = async () => {
    const text = await everywhere(ada);
    return text.includes(bens) || text.includes(formatNumber(bens));
  };
  // What is passed as meanwhile takes place while the app is hidden; the names are looked for
  // before the PIN is entered.
  async function leaveAndReturn(meanwhile = async () => {}): Promise<void> {
    await ada.hide();
    await meanwhile();
    await ada.bringBack();
    await ada.page.getByTestId("pinComponent_View_1").waitFor();
    expect(await isNamed()).toBe(false);
    await unlock(ada);
  }

  // The call comes over what a lock may open, and yet lies under a lock.
  await callsOn(ada).askForPassword(bens);
  await ada.page.getByTestId("modal_ChangePinAlert").waitFor();
  await callsOn(ben).dial(adas, true);
  await ada.tap("Accept");
  await callScreen(ada, "connected");
  expect(await isNamed()).toBe(true);
  await leaveAndReturn();
  await callScreen(ada, "connected");
  await callsOn(ada).hangUp();
  await callScreen(ben, "ended");

  for (const isPutAside of [false, true]) {
    await callsOn(ada).dial(bens, true);
    await callScreen(ada, "ringing");
    if (isPutAside) await ada.page.keyboard.press("Escape");
    await leaveAndReturn(async () => {
      await callsOn(ben).hangUp();
      // Waited for while the app is still hidden: the end of the call mustn't take the lock away.
      await ada.page.getByTestId("pinComponent_View_1").waitFor();
    });
    await ada.sees("Leave a message?");
    await ada.tap("Close");
    await callGone(ada);
  }

  await callsOn(ada).dial(bens, false);
  await callScreen(ben, "incoming");
  await callsOn(ben).answer();
  await callScreen(ada, "connected");
  await callsOn(ada).lock();
  await ada.page.getByTestId("pinComponent_View_1").waitFor();
  expect(await isNamed()).toBe(false);
  await unlock(ada);
  for (const testId of ["theirPicture", "ownPicture"]) {
    const picture = ada.page.getByTestId(testId).locator("video");
    const time = () => picture.evaluate((video: HTMLVideoElement) => video.currentTime);
    // Read after the unlock, so a greater time means that the picture plays on and isn't just its
    // last frame.
    const before = await time();
    await expect.poll(time).toBeGreaterThan(before);
  }
  await callsOn(ada).hangUp();
  await callGone(ben);

  await callsOn(ada).dial(bens, false);
  await callScreen(ben, "incoming");
  await callsOn(ben).answer();
  await callScreen(ada, "connected");
  const sounds = ada.page.getByTestId("modal_AvailableMediaModal");
  await ada.tap("Play sound on");
  await sounds.waitFor();
  await callsOn(ada).lock();
  await sounds.waitFor({ state: "detached" });
  await callsOn(ada).showUpdatePage();
  await ada.sees("Time to update");
  expect(await isNamed()).toBe(false);
  await ada.tap(/^End call/);
  // Ben's side shows that the button ended the call, not just its screen.
  await callGone(ben);
});
