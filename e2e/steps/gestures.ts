import type { Locator } from "playwright-core";
import { expect } from "vitest";

/** A list takes no presses while it scrolls, and knows only a moment later that it has stopped. */
const AT_REST_MS = 300;

/** Where the element comes to rest. */
export function restOf(target: Locator) {
  return target.evaluate(async (element, restMs) => {
    let place = "";
    let since = 0;
    for (;;) {
      const now = await new Promise(requestAnimationFrame);
      const { x, y, width, height } = element.getBoundingClientRect();
      const takesPresses = getComputedStyle(element).pointerEvents !== "none";
      if (!takesPresses || place !== `${x} ${y}`) [place, since] = [`${x} ${y}`, now];
      else if (now - since >= restMs) return { x, y, width, height };
    }
  }, AT_REST_MS);
}

/** The same once it has been brought into sight: for a press or a swipe made by coordinates. */
export async function restingBox(target: Locator) {
  await target.hover();
  return restOf(target);
}

/** Of a chat, whose positions count back from its end. */
export function distanceToStart(list: Locator): Promise<number> {
  return list.evaluate((box) => Math.round(box.scrollHeight - box.clientHeight + box.scrollTop));
}

/** Presses a switch until it stands so: of two quick changes it takes only the first. */
export async function turn(toggle: Locator, isOn: boolean): Promise<void> {
  await expect
    .poll(async () => {
      if ((await toggle.isChecked()) !== isOn) await toggle.click();
      return toggle.isChecked();
    })
    .toBe(isOn);
}
