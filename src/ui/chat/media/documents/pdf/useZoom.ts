import {
  type MouseEvent,
  type RefObject,
  type TouchEvent,
  type UIEvent,
  useLayoutEffect,
  useRef,
  useState,
} from "react";
import { useWidth } from "@/ui/kit/useWidth";

const MOST = 4;

interface Point {
  clientX: number;
  clientY: number;
}

function pinchOf({ touches }: TouchEvent) {
  const [a, b] = [touches[0], touches[1]];
  if (!a || !b) return undefined;
  const span = Math.hypot(a.clientX - b.clientX, a.clientY - b.clientY);
  return { span, clientX: (a.clientX + b.clientX) / 2, clientY: (a.clientY + b.clientY) / 2 };
}

/**
 * Widens a scroller's pages through `--zoom`, so that scrolling stays the browser's own. `zoom`
 * follows once the fingers have left: it is what the pages are drawn for, beside the `width`.
 */
export function useZoom(scroller: RefObject<HTMLElement | null>) {
  const [zoom, setZoom] = useState(1);
  const live = useRef(1);
  const span = useRef(0);
  const width = useWidth(scroller);
  /** The scroll position in widths of the scroller, as all the pages grow with these. */
  const place = useRef({ left: 0, top: 0 });

  // A phone that is turned still shows the same lines.
  useLayoutEffect(() => {
    scroller.current?.scrollTo(place.current.left * width, place.current.top * width);
  }, [scroller, width]);

  /** What lies under `point`, or else in the upper left corner, stays there. */
  function zoomTo(wanted: number, point?: Point): void {
    const view = scroller.current;
    if (!view) return;
    const next = Math.min(Math.max(wanted, 1), MOST);
    const growth = next / live.current;
    const box = view.getBoundingClientRect();
    const [x, y] = point ? [point.clientX - box.left, point.clientY - box.top] : [0, 0];
    const [left, top] = [(view.scrollLeft + x) * growth - x, (view.scrollTop + y) * growth - y];
    live.current = next;
    view.style.setProperty("--zoom", String(next));
    view.scrollTo(left, top);
  }
  const settle = () => setZoom(live.current);

  function stepZoom(): void {
    zoomTo(zoom >= MOST ? 1 : zoom * 2);
    settle();
  }

  const gestures = {
    onScroll({ currentTarget: { clientWidth, scrollLeft, scrollTop } }: UIEvent<HTMLElement>) {
      // At another width, the turn of the phone has moved the pages, and not the person.
      if (clientWidth === width)
        place.current = { left: scrollLeft / width, top: scrollTop / width };
    },
    onDoubleClick(event: MouseEvent) {
      zoomTo(zoom > 1 ? 1 : 2, event);
      settle();
    },
    onTouchStart(event: TouchEvent) {
      span.current = pinchOf(event)?.span ?? 0;
    },
    onTouchMove(event: TouchEvent) {
      const pinch = pinchOf(event);
      if (pinch && span.current > 0) zoomTo((live.current * pinch.span) / span.current, pinch);
      span.current = pinch?.span ?? 0;
    },
    onTouchEnd: settle,
    onTouchCancel: settle,
  };
  return { zoom, width, stepZoom, gestures };
}
