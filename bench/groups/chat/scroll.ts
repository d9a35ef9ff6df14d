import { setTimeout as pause } from "node:timers/promises";
import type { Phone } from "../../../e2e/harness/phone";
import { restOf } from "../../../e2e/steps/gestures";

export const SLOW_FRAME_MS = 32;
/** A hard flick: the list leaves the finger at 7,500 pixels a second. */
const FLICK = { moves: 4, pixels: 120, ms: 16 };
/** The finger catches the list first, or the browser would add up the speeds of all flicks. */
const CATCH_MS = 70;
const GLIDE_MS = 350;

/** Flicks a finger down the open chat until so many older messages have passed. */
export async function scrollBack(phone: Phone, messages: number) {
  const probe = phone.probe<typeof import("./probe")>();
  const devtools = await phone.page.context().newCDPSession(phone.page);
  const list = phone.page.getByRole("log");
  // A phone has no pointer. One that rests on the list would be told of every row that comes under it.
  await phone.page.mouse.move(0, 0);
  const { x, y, width } = await restOf(list);

  // A finger doesn't wait for the page, and its moves keep their times however late they arrive.
  async function flick(): Promise<void> {
    const sent: Promise<unknown>[] = [];
    const start = Date.now();
    async function touch(type: "touchStart" | "touchMove" | "touchEnd", ms: number, by?: number) {
      await pause(Math.max(0, start + ms - Date.now()));
      const touchPoints = by === undefined ? [] : [{ x: x + width / 2, y: y + 40 + by }];
      const timestamp = (start + ms) / 1000;
      sent.push(devtools.send("Input.dispatchTouchEvent", { type, touchPoints, timestamp }));
    }
    await touch("touchStart", 0, 0);
    for (let move = 1; move <= FLICK.moves; move++) {
      await touch("touchMove", CATCH_MS + move * FLICK.ms, move * FLICK.pixels);
    }
    await touch("touchEnd", CATCH_MS + FLICK.moves * FLICK.ms);
    await Promise.all([...sent, pause(GLIDE_MS)]);
  }

  await probe.watchScrolling(SLOW_FRAME_MS);
  for (let flicks = 0; (await probe.countPassed()) < messages; flicks++) {
    if (flicks > messages / 5) throw new Error("The list stopped scrolling");
    await flick();
  }
  await restOf(list);
  return probe.endWatching();
}
