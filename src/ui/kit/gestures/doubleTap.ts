/**
 * Where one button takes another's place, the second of a hasty double tap isn't meant for it: the
 * first notes its press, and the one that comes ignores what follows there at once.
 */
import type { MouseEvent } from "react";

export const DOUBLE_TAP_MS = 400;
/** Some people tap twice, slowly. This long the second tap takes nothing away and ends nothing. */
export const SLOW_DOUBLE_TAP_MS = 800;
/** So far from the first tap a finger may come down again. */
const REACH = 40;

type Press = Pick<MouseEvent, "timeStamp" | "clientX" | "clientY">;
let last: Press = { timeStamp: Number.NEGATIVE_INFINITY, clientX: 0, clientY: 0 };

export function notePress({ timeStamp, clientX, clientY }: MouseEvent): void {
  last = { timeStamp, clientX, clientY };
}

export function isSecondTap(event: MouseEvent, within = DOUBLE_TAP_MS): boolean {
  const distance = Math.hypot(event.clientX - last.clientX, event.clientY - last.clientY);
  return event.timeStamp - last.timeStamp < within && distance < REACH;
}

type Act<Target extends Element> = (event: MouseEvent<Target>) => unknown;

/** For a button whose press makes it its own reverse. */
export function unlessSecondTap<Target extends Element>(act: Act<Target>, within = DOUBLE_TAP_MS) {
  return (event: MouseEvent<Target>): void => {
    if (isSecondTap(event, within)) return;
    notePress(event);
    act(event);
  };
}

/** For a button that takes something away, or goes with its row: the next one's comes to its place. */
export const takingAway = <Target extends Element>(act: Act<Target>) =>
  unlessSecondTap(act, SLOW_DOUBLE_TAP_MS);
