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

/** For a button that goes with its row: the next row's button comes to its place. */
export function unlessSecondTap(act: () => unknown): (event: MouseEvent) => void {
  return (event) => {
    if (isSecondTap(event)) return;
    notePress(event);
    act();
  };
}
