import { type RefObject, useLayoutEffect, useState } from "react";
import { watchSize } from "./watchSize";

/** An element's width, which a turn of the phone changes. 0 until it has been laid out. */
export function useWidth(element: RefObject<HTMLElement | null>): number {
  const [width, setWidth] = useState(0);
  useLayoutEffect(() => {
    const box = element.current;
    if (!box) return;
    return watchSize([box], () => setWidth(box.clientWidth));
  }, [element]);
  return width;
}
