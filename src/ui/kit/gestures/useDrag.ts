import { type MouseEvent, type PointerEvent, useRef } from "react";
import { isByPointer } from "./byPointer";

/** A finger never rests quite still: up to this many pixels a press is still a press. */
export const PRESS_SLOP = 8;

/** The main button or first finger, unless it is a mouse that sets out to select words. */
export function startsGesture({ isPrimary, button, pointerType, target }: PointerEvent): boolean {
  const isOnWords = target instanceof Element && target.closest(".selectable") !== null;
  const selects = isOnWords && pointerType === "mouse" && matchMedia("(hover: hover)").matches;
  return isPrimary && button === 0 && !selects;
}

interface DragOptions {
  axis: "x" | "y";
  onStart?: () => void;
  onMove: (distance: number) => void;
  /** The distance is 0 when the browser took the gesture away. */
  onEnd: (distance: number) => void;
}

interface Press {
  pointerId: number;
  x: number;
  y: number;
  distance?: number;
}

/** Keeps the browser from an unseen fling after a quick drag, which the next tap would only stop. */
function keepTouchFromBrowser(element: Element): void {
  const untilLetGo = new AbortController();
  const options = { passive: false, signal: untilLetGo.signal };
  element.addEventListener(
    "touchmove",
    (move) => move.cancelable && move.preventDefault(),
    options,
  );
  for (const end of ["pointerup", "pointercancel"]) {
    element.addEventListener(end, () => untilLetGo.abort(), options);
  }
}

/**
 * Handlers for an element that is dragged along one axis, by finger or mouse. A move along the other
 * axis is left to scrolling; give the element the matching `touch-action`.
 */
export function useDrag({ axis, onStart, onMove, onEnd }: DragOptions) {
  const press = useRef<Press>(undefined);
  const justDragged = useRef(false);

  function finish(event: PointerEvent, completed: boolean): void {
    if (press.current?.pointerId !== event.pointerId) return;
    const { distance } = press.current;
    press.current = undefined;
    if (distance === undefined) return;
    justDragged.current = completed;
    onEnd(completed ? distance : 0);
  }

  return {
    onPointerDown(event: PointerEvent): void {
      if (!startsGesture(event)) return;
      justDragged.current = false;
      press.current = { pointerId: event.pointerId, x: event.clientX, y: event.clientY };
    },
    onPointerMove(event: PointerEvent): void {
      const current = press.current;
      if (current?.pointerId !== event.pointerId) return;
      const [dx, dy] = [event.clientX - current.x, event.clientY - current.y];
      const [along, across] = axis === "x" ? [dx, dy] : [dy, dx];
      if (current.distance === undefined) {
        if (Math.hypot(dx, dy) <= PRESS_SLOP) return;
        // No buttons: the mouse was let go outside the element, before it was captured.
        if (event.buttons === 0 || Math.abs(across) > Math.abs(along)) {
          press.current = undefined;
          return;
        }
        event.currentTarget.setPointerCapture(event.pointerId);
        keepTouchFromBrowser(event.currentTarget);
        onStart?.();
      }
      current.distance = along;
      onMove(along);
    },
    onPointerUp: (event: PointerEvent) => finish(event, true),
    onPointerCancel: (event: PointerEvent) => finish(event, false),
    onClickCapture(event: MouseEvent): void {
      if (justDragged.current && isByPointer(event)) event.stopPropagation();
      justDragged.current = false;
    },
  };
}
