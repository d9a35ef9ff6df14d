import {
  createContext,
  type MouseEvent,
  type PointerEvent,
  type TouchEvent,
  use,
  useEffect,
  useRef,
} from "react";
import { globalState } from "@/core/globalState";
import { isByPointer } from "./byPointer";
import { onceHeld } from "./onceHeld";
import { PRESS_SLOP, startsGesture } from "./useDrag";

export function isOnSelection({ target }: { target: EventTarget }): boolean {
  const selection = getSelection();
  if (!selection || selection.isCollapsed || !(target instanceof Node)) return false;
  return selection.containsNode(target, true);
}

/** Whether what lies around answers a right click with a menu of its own. */
export const MenuAround = createContext(false);

/**
 * Where a finger's row moves while it is down, the browser sends the rest of its pointer events to the row that has come
 * in that place. So they are heard wherever they go. The result ends that.
 */
function followFinger({ pointerId, clientX, clientY }: PointerEvent, onGone: () => void) {
  const untilGone = new AbortController();
  const options = { capture: true, signal: untilGone.signal };
  function hear(event: globalThis.PointerEvent): void {
    if (event.pointerId !== pointerId) return;
    const way = Math.hypot(event.clientX - clientX, event.clientY - clientY);
    if (event.type !== "pointermove" || way > PRESS_SLOP) onGone();
  }
  for (const type of ["pointermove", "pointerup", "pointercancel"] as const) {
    addEventListener(type, hear, options);
  }
  return () => untilGone.abort();
}

/**
 * Handlers that call back on a held press, a right click, and the keyboard's menu key or Shift+F10
 * (both raise `contextmenu`). The click that ends a held press is swallowed. A right click on selected
 * words is the browser's, whose menu copies them; with a `MenuAround`, every right click is for that.
 */
export function useLongPress(onLongPress: ((target: HTMLElement) => void) | undefined) {
  const press = useRef({
    callOff: () => {},
    letGo: () => {},
    isDown: false,
    fired: false,
    isByMouse: false,
    isOnWords: false,
  }).current;
  const hasMenuAround = use(MenuAround);
  const latest = useRef(onLongPress);
  useEffect(() => {
    latest.current = onLongPress;
  });
  useEffect(
    () => () => {
      press.callOff();
      press.letGo();
    },
    [press],
  );

  if (!onLongPress) return {};

  function cancel(): void {
    press.callOff();
    press.letGo();
    press.isDown = false;
  }

  function fire(target: HTMLElement): void {
    press.callOff();
    press.fired = true;
    latest.current?.(target);
  }

  return {
    onPointerDown(event: PointerEvent<HTMLElement>): void {
      cancel();
      press.fired = false;
      press.isByMouse = event.pointerType === "mouse";
      // Asked here: on a Mac the right click itself selects the word under it, right after this.
      press.isOnWords = press.isByMouse && isOnSelection(event);
      if (!startsGesture(event)) return;
      const target = event.currentTarget;
      const callOff = onceHeld(globalState.longPressDelayValue, () => fire(target));
      Object.assign(press, { callOff, letGo: followFinger(event, cancel), isDown: true });
    },
    onPointerLeave: cancel,
    onTouchEnd(event: TouchEvent): void {
      // Else the lifted finger would tap whatever the long press has just opened under it.
      if (press.fired && event.cancelable) event.preventDefault();
    },
    onContextMenu(event: MouseEvent<HTMLElement>): void {
      if (press.isOnWords && isOnSelection(event)) return;
      const { isByMouse } = press;
      // The menu key may be next.
      press.isByMouse = false;
      if (hasMenuAround && isByMouse) {
        cancel();
        return;
      }
      event.preventDefault();
      // Phones raise this for a held finger too, on a timer of their own.
      if (!(press.isDown && press.fired)) fire(event.currentTarget);
    },
    onClickCapture(event: MouseEvent): void {
      if (press.fired && isByPointer(event)) event.stopPropagation();
      press.fired = false;
      press.isByMouse = false;
    },
  };
}
