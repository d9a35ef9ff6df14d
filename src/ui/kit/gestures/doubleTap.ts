/**
 * Where one button takes another's place, the second of a hasty double tap isn't meant for it: the
 * first notes its press, and the one that comes ignores what follows there at once.
 */
import type { MouseEvent } from "react";

export const DOUBLE_TAP_MS = 400;
/** So far from the first tap a finger may come down again. */
const REACH = 40;

type Press = Pick<MouseEvent, "timeStamp" | "clientX" | "clientY">;
let last: Press = { timeStamp: Number.NEGATIVE_INFINITY, clientX: 0, clientY: 0 };

export function notePress({ timeStamp, clientX, clientY }: MouseEvent): void {
  last = { timeStamp, clientX, clientY };
}

export function isSecondTap({ timeStamp, clientX, clientY }: MouseEvent): boolean {
  const distance = Math.hypot(clientX - last.clientX, clientY - last.clientY);
  return timeStamp - last.timeStamp < DOUBLE_TAP_MS && distance < REACH;
}

/**
 * For a button that goes with its row, since the next row's button comes to its place, and for one whose press makes it
 * its own reverse.
 */
export function unlessSecondTap<Target extends Element>(
  act: (event: MouseEvent<Target>) => unknown,
): (event: MouseEvent<Target>) => void {
  return (event) => {
    if (isSecondTap(event)) return;
    notePress(event);
    act(event);
  };
}
