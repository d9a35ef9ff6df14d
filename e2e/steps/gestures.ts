import type { Locator } from "playwright-core";
import { expect } from "vitest";
import type { Phone } from "../harness/phone";

/**
 * A list takes no presses while it scrolls, and knows only a moment later that it has stopped. A busy machine may take
 * as long over a single frame, and what sets off with the next one still seems to rest.
 */
const AT_REST = { ms: 300, frames: 5 };

/** Where the element comes to rest. */
export function restOf(target: Locator) {
  return target.evaluate(async (element, least) => {
    let place = "";
    let since = 0;
    let frames = 0;
    for (;;) {
      const now = await new Promise(requestAnimationFrame);
      const { x, y, width, height } = element.getBoundingClientRect();
      const takesPresses = getComputedStyle(element).pointerEvents !== "none";
      if (!takesPresses || place !== `${x} ${y}`) [place, since, frames] = [`${x} ${y}`, now, 0];
      else if (++frames >= least.frames && now - since >= least.ms) return { x, y, width, height };
    }
  }, AT_REST);
}

/** Like `restOf`, once the element has been brought into sight: for a press or a swipe made by coordinates. */
export async function restingBox(target: Locator) {
  await target.hover();
  return restOf(target);
}

/** Where the element is at this moment. */
export async function boxOf(locator: Locator) {
  await locator.waitFor();
  const box = await locator.boundingBox();
  if (!box) throw new Error("It isn't on the screen");
  return box;
}

/** A real finger, so that `touch-action` and the browser's own scrolling have their say. */
export async function putFingerOn(locator: Locator, { dx = 0, dy = 0 } = {}) {
  const session = await locator.page().context().newCDPSession(locator.page());
  const { x, y, width, height } = await boxOf(locator);
  const start = { x: x + width / 2, y: y + height / 2 };
  const touch = (type: "touchStart" | "touchMove" | "touchEnd", ...touchPoints: (typeof start)[]) =>
    session.send("Input.dispatchTouchEvent", { type, touchPoints });
  const path = (dx || dy ? [0.5, 1] : []).map((share) => ({
    x: start.x + dx * share,
    y: start.y + dy * share,
  }));
  // Sent together: on a busy machine, a pause after the first would count as a long press.
  await Promise.all([
    touch("touchStart", start),
    ...path.map((point) => touch("touchMove", point)),
  ]);
  return {
    lift: () => touch("touchEnd"),
    /** Without the wait, after which a busy machine might take it for a held press. */
    liftAsAfter: (ms: number) =>
      session.send("Input.dispatchTouchEvent", {
        type: "touchEnd",
        touchPoints: [],
        timestamp: (Date.now() + ms) / 1000,
      }),
  };
}

/** Of a chat, whose positions count back from its end. */
export function distanceToStart(list: Locator): Promise<number> {
  return list.evaluate((box) => Math.round(box.scrollHeight - box.clientHeight + box.scrollTop));
}

/** Presses a switch until it is on or off as wanted: of two quick changes it takes only the first. */
export async function turn(toggle: Locator, isOn: boolean): Promise<void> {
  await expect
    .poll(async () => {
      if ((await toggle.isChecked()) !== isOn) await toggle.click();
      return toggle.isChecked();
    })
    .toBe(isOn);
}

/** However slow the machine is, the presses in `press` follow each other at once. */
export async function inHaste({ page }: Phone, press: () => Promise<void>): Promise<void> {
  await page.evaluate(() => {
    const now = performance.now();
    const timeStamp = { get: () => now, configurable: true };
    Object.defineProperty(PointerEvent.prototype, "timeStamp", timeStamp);
  });
  await press();
  await page.evaluate(() => Reflect.deleteProperty(PointerEvent.prototype, "timeStamp"));
}
