import type { MouseEvent } from "react";
import { isOnSelection } from "@/ui/kit/gestures/useLongPress";

/** Whether a tap is for the picture: neither for a control, nor the end of selecting words with a mouse. */
export function isOnPicture({ target }: MouseEvent): boolean {
  if (!(target instanceof Element) || target.closest("button, input")) return false;
  const words = target.closest(".selectable");
  return !words || !isOnSelection({ target: words });
}
