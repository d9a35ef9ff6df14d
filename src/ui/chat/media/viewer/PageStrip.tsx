import { type ReactNode, type UIEvent, useEffect, useLayoutEffect, useRef } from "react";
import { translateText } from "@/core/texts";
import { IconButton } from "@/ui/kit/buttons/IconButton";
import { classNames } from "@/ui/kit/classNames";
import { marksFocus } from "@/ui/kit/gestures/marksFocus";
import { topLayerElement } from "@/ui/kit/layers/layerStack";
import { useWidth } from "@/ui/kit/useWidth";
import type { Page, Paging } from "./pages";
import styles from "./viewer.module.css";

/** How many pages are drawn on either side of the one on screen. */
const NEIGHBOURS = 2;
const STEPS = new Map([
  ["ArrowLeft", -1],
  ["ArrowRight", 1],
]);

interface StripProps extends Paging {
  onTurn(index: number): void;
  children(page: Page, isCurrent: boolean): ReactNode;
}

const pageAt = ({ scrollLeft, clientWidth }: Element) => Math.round(scrollLeft / clientWidth);

/** The browser's own scrolling turns the pages under a finger; keys and two buttons do for the rest. */
export function PageStrip({ pages, index, onTurn, children }: StripProps) {
  const strip = useRef<HTMLDivElement>(null);
  const width = useWidth(strip);
  const first = Math.max(index - NEIGHBOURS, 0);

  useLayoutEffect(() => {
    const element = strip.current;
    if (element && pageAt(element) !== index) element.scrollLeft = index * element.clientWidth;
  });

  useEffect(() => {
    function onKey(event: KeyboardEvent): void {
      const step = STEPS.get(event.key);
      const isOnTop = topLayerElement()?.contains(strip.current);
      if (!step || !isOnTop || event.target instanceof HTMLInputElement) return;
      // After a click in the strip, the browser would turn a page too.
      event.preventDefault();
      onTurn(index + step);
    }
    document.addEventListener("keydown", onKey);
    return () => document.removeEventListener("keydown", onKey);
  });

  // Where the phone is turned amid a scroll, its place is still that of the former width.
  function follow({ currentTarget }: UIEvent): void {
    if (currentTarget.clientWidth === width) onTurn(pageAt(currentTarget));
  }

  const arrow = (step: number) =>
    pages[index + step] && (
      <IconButton
        name="Back-01"
        label={translateText(step < 0 ? "PREVIOUS_MEDIA" : "NEXT_MEDIA")}
        {...marksFocus}
        className={classNames(styles.chrome, styles.arrow, step > 0 && styles.next)}
        onClick={() => onTurn(index + step)}
      />
    );

  return (
    <>
      <div ref={strip} dir="ltr" tabIndex={-1} className={styles.strip} onScroll={follow}>
        <i style={{ left: `calc(${100 * pages.length}% - 1px)` }} />
        {pages.slice(first, index + NEIGHBOURS + 1).map((page, offset) => (
          <div
            key={page.key}
            aria-hidden={first + offset !== index}
            data-testid="viewerPage"
            className={styles.page}
            style={{ left: `${100 * (first + offset)}%` }}
          >
            {children(page, first + offset === index)}
          </div>
        ))}
      </div>
      {arrow(-1)}
      {arrow(1)}
    </>
  );
}
