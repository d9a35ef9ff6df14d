import { type MouseEvent, type PointerEvent, type RefObject, useRef, useState } from "react";
import { device } from "@/device";
import { useDrag } from "@/ui/kit/gestures/useDrag";

const ARMED_BEYOND = 60;
const FURTHEST = 100;

interface Reply {
  /** Asked as the finger comes down: dozens of rows would ask anew with each change of the chat. */
  isTaken(): boolean;
  onReply: (() => void) | undefined;
}

/** Handlers for a row that is pulled to the right. It moves by `--swipe`, with no drawing meanwhile. */
export function useSwipeToReply(row: RefObject<HTMLElement | null>, { isTaken, onReply }: Reply) {
  const isArmed = useRef(false);
  const [isPulled, setPulled] = useState(false);

  const drag = useDrag({
    axis: "x",
    onStart() {
      row.current?.toggleAttribute("data-swiping", true);
      setPulled(true);
    },
    onMove(distance) {
      const offset = Math.min(Math.max(distance, 0), FURTHEST);
      row.current?.style.setProperty("--swipe", String(offset));
      if (offset <= ARMED_BEYOND || isArmed.current) return;
      isArmed.current = true;
      device.vibration.smallVibrate("keyTap");
    },
    onEnd(distance) {
      row.current?.removeAttribute("data-swiping");
      row.current?.style.removeProperty("--swipe");
      setPulled(false);
      if (isArmed.current && distance !== 0) onReply?.();
      isArmed.current = false;
    },
  });

  const onPointerDown = (event: PointerEvent) => {
    if (isTaken()) drag.onPointerDown(event);
  };
  // Else the first tap behind the last swipe would be lost.
  const onClickCapture = (event: MouseEvent) => {
    if (isTaken()) drag.onClickCapture(event);
  };
  return { isPulled, handlers: onReply && { ...drag, onPointerDown, onClickCapture } };
}
