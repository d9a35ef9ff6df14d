import type { Locator } from "playwright-core";
import { expect } from "vitest";

/** Waits for a picture within the element that has arrived and can be drawn. */
export async function isDrawn(within: Locator): Promise<void> {
  const picture = within.locator("img").filter({ visible: true }).first();
  await expect
    .poll(() => picture.evaluate((img: HTMLImageElement) => img.naturalWidth))
    .toBeTruthy();
}

/** Waits until a recording is long enough to be kept. On a busy machine its clock leaves seconds out. */
export const hasRecorded = (clock: Locator): Promise<void> =>
  clock.filter({ hasText: /0:(0[2-9]|[1-5]\d)/ }).waitFor();
