import { type TouchEvent, useRef } from "react";
import { PRESS_SLOP } from "../gestures/useDrag";
import { isOutOfReach } from "../layers/focus";

/** A finger that stays down for longer may mean something else. */
const TAP_MS = 300;

/**
 * Handlers for a list whose buttons are pressed as the finger lifts: on a cheap phone, the browser's click comes a
 * frame or two later. It still decides wherever the touch may have been something else than a tap.
 */
export function useQuickTap() {
  const touch = useRef({ x: 0, y: 0, at: 0, isAlone: false }).current;

  return {
    onTouchStart({ timeStamp, touches, changedTouches }: TouchEvent): void {
      const { clientX: x = 0, clientY: y = 0 } = changedTouches[0] ?? {};
      Object.assign(touch, { x, y, at: timeStamp, isAlone: touches.length === 1 });
    },
    onTouchEnd(event: TouchEvent): void {
      const { target, touches, cancelable, defaultPrevented, timeStamp } = event;
      const { clientX = 0, clientY = 0 } = event.changedTouches[0] ?? {};
      const isStill = Math.hypot(clientX - touch.x, clientY - touch.y) <= PRESS_SLOP;
      const isAlone = touch.isAlone && touches.length === 0;
      const isTap = isAlone && isStill && timeStamp - touch.at < TAP_MS;
      // A list that still rolls takes no touches, so that the finger which stops it is on no button.
      const button =
        target instanceof Element && target.closest<HTMLElement>("[data-index] button:enabled");
      if (!isTap || !button || !cancelable || defaultPrevented || isOutOfReach(button)) return;
      // Else the browser's click would hit what this one has opened.
      event.preventDefault();
      // As the browser does, so that a step back finds its way to the button.
      button.focus({ preventScroll: true });
      const kind = { bubbles: true, cancelable: true, detail: 1, pointerType: "touch" };
      const click = new PointerEvent("click", { ...kind, clientX, clientY });
      // The browser's has the time of the finger, too. By the page's own, a second tap that waited would seem a new one.
      Object.defineProperty(click, "timeStamp", { value: timeStamp });
      target.dispatchEvent(click);
    },
  };
}
