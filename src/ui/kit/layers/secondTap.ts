/**
 * The second tap of a hasty hand is meant for what its first has met. Where something else stands there by then,
 * a shield lies over the place until that tap has passed. Any other tap is meant.
 */
import { DOUBLE_TAP_MS } from "../gestures/doubleTap";

let shield: HTMLElement | null = null;
let press = { at: Number.NEGATIVE_INFINITY, x: 0, y: 0, isByMouse: false };

/** The element's own place is the corner of the window. */
export function setShield(element: HTMLElement | null): void {
  shield = element;
}

export function watchPresses(): () => void {
  const note = ({ clientX: x, clientY: y, pointerType }: PointerEvent) => {
    // By the clock of now: on a busy phone the event is older, and the second tap waits behind it.
    press = { at: performance.now(), x, y, isByMouse: pointerType === "mouse" };
  };
  addEventListener("pointerdown", note, { capture: true, passive: true });
  return () => removeEventListener("pointerdown", note, { capture: true });
}

/** For whatever changes what lies under the finger, as it does so. */
export function catchSecondTap(): void {
  const left = press.at + DOUBLE_TAP_MS - performance.now();
  const cover = { visibility: "visible", translate: `${press.x}px ${press.y}px` };
  if (left > 0) shield?.animate([cover, cover], left);
}

/** Where the last press was, if a mouse made it: it still points there, while a finger has lifted. */
export const pointedAt = () => (press.isByMouse ? press : undefined);
