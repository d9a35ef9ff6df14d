import { type RefObject, useEffect, useLayoutEffect, useRef } from "react";
import { lastEarlyPress } from "@/core/earlyPad";
import { takeTypedOn } from "@/ui/kit/gestures/typedOn";

const PRESSES = ["keydown", "touchend", "click"] as const;

/**
 * Whoever types on hasn't seen yet that the PIN was refused. Those digits belong to no other one, up to his next pause:
 * if only the first of them were dropped, the right PIN would begin amid the others.
 */
export function useDigitsTypedOn(panel: RefObject<HTMLElement | null>, isRefused: boolean): void {
  // The early pad may have taken the whole PIN, and the panel appears only with the verdict.
  const typedAt = useRef(lastEarlyPress());
  useEffect(() => {
    const presses = new AbortController();
    const note = ({ timeStamp }: Event) => {
      typedAt.current = timeStamp;
    };
    for (const kind of PRESSES) {
      addEventListener(kind, note, { capture: true, passive: true, signal: presses.signal });
    }
    return () => presses.abort();
  }, []);

  useLayoutEffect(() => {
    if (!isRefused) return;
    const isOnPad = ({ target }: Event) =>
      target instanceof Node && panel.current?.querySelector("fieldset")?.contains(target) === true;
    const isTaken = (event: Event) =>
      event instanceof KeyboardEvent ? event.key !== "Escape" : isOnPad(event);
    return takeTypedOn(PRESSES, isTaken, typedAt.current);
  }, [panel, isRefused]);
}
