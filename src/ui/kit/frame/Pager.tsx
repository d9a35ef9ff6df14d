/*
 * Shows one page of a row and lets a drag or a dot ask for another. The owner holds `page`,
 * counted from 0: both ways only call `onPageChange`, and the track moves when the new number
 * comes back. During a drag the finger's distance is added to the track's place.
 */
import { Children, type ReactNode, useState } from "react";
import { translateText } from "@/core/texts";
import { classNames, px } from "../classNames";
import { useDrag } from "../gestures/useDrag";
import styles from "./Pager.module.css";

const TURNING_DISTANCE = 50;
/** Past either end a page follows the finger only by this share. */
const RESISTANCE = 0.3;

interface PagerProps {
  page: number;
  onPageChange: (page: number) => void;
  className?: string;
  /** One for each page. */
  children: ReactNode;
}

/** Pages side by side that follow the finger or the mouse. `PageDots` turns them by keyboard. */
export function Pager({ page, onPageChange, className, children }: PagerProps) {
  const count = Children.count(children);
  // `undefined` means no drag, which isn't the same as a distance of 0: only without a drag does
  // the track have its settling style.
  const [dragged, setDragged] = useState<number>();
  const neighbour = (distance: number) => {
    // Dragging left is negative and leads onward: from page 1, -80 gives 2. On page 0, +80 gives
    // -1, which is no page.
    const next = page - Math.sign(distance);
    return next >= 0 && next < count ? next : undefined;
  };
  const drag = useDrag({
    axis: "x",
    // On the first page, a drag of 100 to the right moves the track by 30.
    onMove: (distance) =>
      setDragged(distance * (neighbour(distance) === undefined ? RESISTANCE : 1)),
    onEnd(distance) {
      // Cleared whether or not the page turns, so a short drag slides back. Exactly 50 still
      // counts as short.
      setDragged(undefined);
      const next = neighbour(distance);
      if (next !== undefined && Math.abs(distance) > TURNING_DISTANCE) onPageChange(next);
    },
  });

  return (
    <div {...drag} className={classNames(styles.pager, className)}>
      <div
        className={classNames(styles.track, dragged === undefined && styles.settling)}
        style={{ translate: `calc(${-100 * page}% + ${dragged ?? 0}px)` }}
      >
        {Children.map(children, (child, index) => (
          <div className={styles.page} inert={index !== page} aria-hidden={index !== page}>
            {child}
          </div>
        ))}
      </div>
    </div>
  );
}

interface PageDotsProps extends Omit<PagerProps, "children"> {
  count: number;
  /** For dots that are smaller than the others. */
  sizeOf?: (page: number) => number | undefined;
}

export function PageDots(props: PageDotsProps) {
  const pages = Array.from({ length: props.count }, (_, index) => index);
  return (
    <div className={classNames(styles.dots, props.className)}>
      {pages.map((page) => (
        <button
          key={page}
          type="button"
          aria-label={translateText("PAGE_OF_PAGES", page + 1, props.count)}
          aria-current={page === props.page}
          className={styles.dot}
          style={{ "--page-dot": px(props.sizeOf?.(page)) }}
          onClick={() => props.onPageChange(page)}
        />
      ))}
    </div>
  );
}
