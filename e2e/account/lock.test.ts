/*
 * Drives the PIN lock alone, on a page that the probe draws with just a button and a text field
 * beneath it. openLocked gives a test a fresh phone that stands at the lock, and launch must run
 * again after a reload or a kill, as the page is then blank. Input comes in three ways:
 * Playwright's own keys and taps, events made in the page, and typeOn and tapOn, which stamp
 * events with an even rhythm so that a slow machine doesn't change the result.
 */
import { expect, test } from "vitest";
import { BLANK_PATH, openWorld, type Phone } from "../harness";
import { seeWrongPin } from "../steps/accounts";
import { boxOf, putFingerOn } from "../steps/gestures";
import { isInSight } from "../steps/reading";
import type * as probe from "./lock/probe";

const PIN = "2580";

const lockOf = ({ page }: Phone) => page.getByRole("dialog", { name: "Yarvo is locked" });
const chatOf = ({ page }: Phone) => page.getByRole("button", { name: "A private chat" });

async function launch(phone: Phone): Promise<void> {
  await phone.probe<typeof probe>().start(PIN);
  await lockOf(phone).waitFor();
}

async function openLocked(): Promise<Phone> {
  const world = await openWorld({ app: false, probe: new URL("./lock/probe.ts", import.meta.url) });
  const phone = await world.phone("lock", { size: "small", path: BLANK_PATH, realMotion: true });
  await launch(phone);
  return phone;
}

async function touch(phone: Phone, digits: string): Promise<void> {
  for (const name of digits) await phone.page.getByRole("button", { name, exact: true }).tap();
}

test("nothing under the lock can be reached, and it is back the moment the app is hidden", async () => {
  const phone = await openLocked();
  const { page } = phone;
  // Focus is checked after each key, so a single step outside fails even if the next Tab would
  // lead back in.
  for (const key of ["Escape", ...Array(20).fill("Tab"), "Shift+Tab"]) {
    await page.keyboard.press(key);
    expect(await lockOf(phone).evaluate((lock) => lock.contains(document.activeElement))).toBe(
      true,
    );
  }
  expect(await chatOf(phone).count()).toBe(0);

  // What a screen reader is given differs by the number of digits only.
  await page.getByRole("switch").click();
  const readAfter = async (digits: string) => {
    await page.keyboard.type(digits);
    await phone.sees("Digits entered: 2 of 4");
    const reading = await lockOf(phone).ariaSnapshot();
    for (const _ of digits) await page.keyboard.press("Backspace");
    return reading;
  };
  expect(await readAfter("25")).toBe(await readAfter("79"));

  await touch(phone, PIN);
  await chatOf(phone).waitFor();

  const video = await chatOf(phone).evaluateHandle((chat) => {
    chat.append(document.createElement("video"));
    return chat.querySelector("video");
  });
  // The check stays inside one evaluate, because a round trip to the test would give the page time
  // to catch up. Listeners run during dispatchEvent, and awaiting a resolved promise adds a
  // microtask turn but no frame, so the cover must be there at full opacity without a fade.
  const isCoveredInTheEvent = await page.evaluate(async () => {
    Object.defineProperty(document, "visibilityState", { value: "hidden", configurable: true });
    Object.defineProperty(document, "hidden", { value: true, configurable: true });
    document.dispatchEvent(new Event("visibilitychange"));
    await Promise.resolve();
    const cover = document.querySelector("[role=dialog]:not([data-closing])");
    return cover !== null && getComputedStyle(cover).opacity === "1";
  });
  expect(isCoveredInTheEvent).toBe(true);
  // It was tapped before, and has loaded only now.
  await video.evaluate((clip) => void clip?.play().catch(() => {}));
  // Calling play() marks even a video without a source as playing, so it reads as paused again
  // once the page has stopped it.
  await expect.poll(() => video.evaluate((clip) => clip?.paused)).toBe(true);
  await phone.bringBack();
  await phone.sees("Digits entered: 0 of 4");

  // Nobody else gets to finish what its owner has begun.
  await page.keyboard.type(PIN.slice(0, 3));
  await phone.sees("Digits entered: 3 of 4");
  // Nor does anybody else choose that the owner's next PIN leaves the phone open.
  const dontAsk = page.getByRole("switch", { checked: true });
  await page.getByRole("switch").click();
  await dontAsk.waitFor();
  await phone.hide();
  await phone.bringBack();
  await phone.sees("Digits entered: 0 of 4");
  expect(await dontAsk.count()).toBe(0);

  // A small phone on its side, less the browser's bars.
  await page.setViewportSize({ width: 640, height: 300 });
  for (const name of ["1", "0"]) {
    const key = page.getByRole("button", { name, exact: true });
    await expect.poll(() => isInSight(key)).toBe(true);
  }
  // The same PIN on an Arabic keyboard.
  await page.evaluate((digits) => {
    // keyboard.type sends no keydown for characters that its US layout lacks, so the events are
    // made by hand.
    for (const key of digits) document.dispatchEvent(new KeyboardEvent("keydown", { key }));
  }, "٢٥٨٠");
  await chatOf(phone).waitFor();

  // What its owner had begun ends behind the lock, and names somebody.
  const notice = "Messages in Climbers were erased.";
  await phone.hide();
  await phone.bringBack();
  await phone.probe<typeof probe>().say(notice);
  // say resolves after the notice has had its chance to be drawn, so a count of 0 means that it is
  // held back until the PIN brings it out.
  expect(await page.getByText(notice).count()).toBe(0);
  await page.keyboard.type(PIN);
  await phone.sees(notice);
});

test("one digit too many doesn't press what appears beneath the number pad", async () => {
  const phone = await openLocked();
  const { page } = phone;
  const key = await boxOf(page.getByRole("button", { name: "8", exact: true }));
  // What a finger meets there, from the first picture without the lock on.
  const met = page.evaluate(async ({ x, y, width, height }) => {
    const sheet = new CSSStyleSheet();
    const place = `top: ${y}px; left: ${x}px; width: ${width}px; height: ${height}px`;
    // Moves the chat button to the very place of the 8 key, where a tap too many would press it.
    sheet.replaceSync(`#root button:not([role=dialog] *) { position: fixed; ${place} }`);
    document.adoptedStyleSheets.push(sheet);
    const seen: (string | null | undefined)[] = [];
    // Collects one entry for each frame without the lock, until the chat button itself is met. A
    // run of "", "", "A private chat" passes: something without text lay over the button at first
    // and took the taps.
    while (seen.at(-1) !== "A private chat") {
      await new Promise(requestAnimationFrame);
      const isOpen = document.querySelector("[role=dialog]:not([data-closing])") === null;
      const target = document.elementFromPoint(x + width / 2, y + height / 2);
      if (isOpen) seen.push(target?.textContent);
    }
    return seen;
  }, key);
  // The watch above is already running and is awaited only after the taps, or it would miss the
  // first open frame.
  await touch(phone, PIN);
  expect((await met)[0]).toBe("");
});

test("a finger types the digit over which it is lifted, if only just, and none that it has slid off", async () => {
  const phone = await openLocked();
  const five = phone.page.getByRole("button", { name: "5", exact: true });
  const { width, height } = await boxOf(five);
  await (await putFingerOn(five, { dy: height })).lift();
  await (await putFingerOn(five, { dx: width / 2 + 5 })).lift();
  await phone.sees("Digits entered: 1 of 4");
});

const RHYTHM_MS = 200;

/**
 * As people type who don't look up: they don't wait for a slow phone either. A busy machine sends some keys late, but
 * the app sees none of the pauses, which it would take for a person's own.
 */
async function typeOn(page: Phone["page"], keys: readonly string[]): Promise<void> {
  await page.evaluate(
    ({ rhythm, count }) => {
      const typing = new AbortController();
      const begun = performance.now();
      let pressed = 0;
      const date = (event: Event) => {
        // Key n gets the time begun + n * 200, counted from 0, so the ninth of nine reads 1600 ms
        // after the first.
        const value = begun + pressed++ * rhythm;
        Object.defineProperty(event, "timeStamp", { value, configurable: true });
        if (pressed === count) typing.abort();
      };
      // Capturing on the window comes before handlers further down, which therefore read the new
      // timeStamp.
      addEventListener("keydown", date, { capture: true, signal: typing.signal });
    },
    { rhythm: RHYTHM_MS, count: keys.length },
  );
  const pressed: Promise<void>[] = [];
  for (const key of keys) {
    // Not awaited here, as a page that is slow to answer would stretch the rhythm; the awaiting at
    // the end brings out a failure.
    pressed.push(page.keyboard.down(key), page.keyboard.up(key));
    await page.waitForTimeout(RHYTHM_MS);
  }
  await Promise.all(pressed);
}

test("whoever types on after the PIN writes and sends no digits of it in the chat that has the focus again", async () => {
  const phone = await openLocked();
  const { page } = phone;
  const field = page.getByRole("textbox", { name: "Message" });
  // With the switch on, the lock wouldn't return at the hides below.
  await page.getByRole("switch").uncheck();
  await page.keyboard.type(PIN);
  await field.focus();
  const pressed = await field.evaluateHandle((element) => {
    const keys: string[] = [];
    element.addEventListener("keydown", (event) => {
      if (event instanceof KeyboardEvent) keys.push(event.key);
    });
    return keys;
  });
  await phone.hide();
  await phone.bringBack();
  await lockOf(phone).waitFor();
  // The first four digits open the lock; the other four and Enter must reach neither the field nor
  // its listener.
  await typeOn(page, [...PIN, ...PIN, "Enter"]);
  await page.keyboard.press("a");
  expect(await pressed.jsonValue()).toEqual(["a"]);

  // What no PIN can be was meant for the field.
  for (const written of ["18:30 at the station", "18305"]) {
    await field.fill("");
    await phone.hide();
    await phone.bringBack();
    await lockOf(phone).waitFor();
    // Five characters tell that no PIN is meant: 18:30 has a colon, and 18305 is a digit longer
    // than the PIN. So what was held back must turn up in the field, ahead of what is typed next.
    await typeOn(page, [...PIN, ...written.slice(0, 5)]);
    await page.keyboard.type(written.slice(5));
    expect(await field.inputValue()).toBe(written);
  }
});

test("a long number that somebody types on at the lock is one wrong PIN", async () => {
  const phone = await openLocked();
  // One of its digits comes just as the keys are free again.
  await phone.page.getByRole("group", { name: "Number pad" }).evaluate((pad) => {
    const keys = new MutationObserver(() => {
      // The attribute is also reported when it is set; the extra digit waits for its removal, and
      // is sent once.
      if (pad.hasAttribute("data-resting")) return;
      keys.disconnect();
      document.dispatchEvent(new KeyboardEvent("keydown", { key: "3" }));
    });
    keys.observe(pad, { attributeFilter: ["data-resting"] });
  });
  await typeOn(phone.page, [..."89 3704 0044 0532 0130 00"]);
  // Read in fours, the number would use up several tries; one is gone.
  await seeWrongPin(phone, "Wrong PIN. 3 tries left.");
  await phone.page.keyboard.type(PIN);
  await chatOf(phone).waitFor();
});

/** Taps whatever lies where the digits are, in the rhythm of a quick thumb however busy the machine is. */
async function tapOn(page: Phone["page"], digits: string): Promise<void> {
  await page.evaluate(
    async ({ digits, rhythm }) => {
      const begun = performance.now();
      const keys = [...document.querySelectorAll("fieldset button")];
      for (const [place, digit] of [...digits].entries()) {
        const box = keys.find(({ textContent }) => textContent === digit)?.getBoundingClientRect();
        const { x, y, width, height } = box ?? new DOMRect();
        const tap = new MouseEvent("click", { bubbles: true, cancelable: true });
        Object.defineProperty(tap, "timeStamp", { value: begun + place * rhythm });
        // Goes to whatever lies on top at that point, and doesn't wait for a key to be ready as
        // Playwright's tap does.
        document.elementFromPoint(x + width / 2, y + height / 2)?.dispatchEvent(tap);
        await new Promise((resolve) => setTimeout(resolve, rhythm));
      }
    },
    { digits, rhythm: RHYTHM_MS },
  );
}

test("a PIN that follows a wrong one without a pause leaves no digits for the next to begin amid", async () => {
  const phone = await openLocked();
  // Were the last two taps kept, the next 2580 would be read as 8025 and be wrong too.
  await tapOn(phone.page, `2589${PIN}`);
  await seeWrongPin(phone, "Wrong PIN. 3 tries left.");
  await tapOn(phone.page, PIN);
  await chatOf(phone).waitFor();
});

test("wrong PINs are counted across a reload and a kill", async () => {
  const phone = await openLocked();
  async function guess(answer: string): Promise<void> {
    await phone.page.keyboard.type("9999");
    await seeWrongPin(phone, `Wrong PIN. ${answer}`);
  }

  await guess("3 tries left.");
  await phone.open(BLANK_PATH);
  await launch(phone);
  await guess("2 tries left.");
  // This unfinished entry dies with the app: after the start a whole 9999 is one guess, rather
  // than three digits that complete the old 9 and one left over.
  await phone.page.keyboard.type("9");
  await phone.noLongerSees("Wrong PIN");
  await phone.kill();
  await phone.start(BLANK_PATH);
  await launch(phone);
  await guess("Tries left: 1. After that, Yarvo locks for 15 minutes.");

  // However large these words are, each key can be reached, and stays under the thumb as they go.
  const browser = await phone.page.context().newCDPSession(phone.page);
  await browser.send("Page.setFontSizes", { fontSizes: { standard: 32 } });
  const zero = phone.page.getByRole("button", { name: "0", exact: true });
  await expect.poll(() => isInSight(zero)).toBe(true);
  const place = await boxOf(zero);
  await phone.page.keyboard.type("9");
  await phone.noLongerSees("Wrong PIN");
  expect(await boxOf(zero)).toEqual(place);
});
