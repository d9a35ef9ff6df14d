import { type MouseEvent, type PointerEvent, useRef } from "react";

const rowOf = (target: EventTarget | null) =>
  target instanceof Element ? target.closest("[data-index]") : null;

/**
 * Handlers for a list whose rows may move while a finger is down. The browser taps what lies under
 * it as it lifts, which may be somebody else's row by then: what it came down on is meant.
 */
export function useMeantRow() {
  const pressed = useRef<EventTarget>(null);

  return {
    onPointerDownCapture(event: PointerEvent): void {
      pressed.current = event.target;
    },
    onPointerCancelCapture(): void {
      pressed.current = null;
    },
    onClickCapture(event: MouseEvent): void {
      const meant = pressed.current;
      pressed.current = null;
      const [row, tapped] = [rowOf(meant), rowOf(event.target)];
      // A click by keyboard has no detail.
      if (event.detail === 0 || !row || !tapped || row === tapped) return;
      event.preventDefault();
      event.stopPropagation();
      meant?.dispatchEvent(new globalThis.MouseEvent("click", { bubbles: true, cancelable: true }));
    },
  };
}
