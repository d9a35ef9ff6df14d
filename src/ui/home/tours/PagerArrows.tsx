import type { MouseEvent } from "react";
import { translateText } from "@/core/texts";
import { IconButton } from "@/ui/kit/buttons/IconButton";
import { isSecondTap, notePress } from "@/ui/kit/gestures/doubleTap";
import { PaginationComponent } from "./PaginationComponent";
import styles from "./tours.module.css";

/** More dots than this don't fit between the arrows on a small phone. */
const MOST_DOTS = 3;

interface PagerArrowsProps {
  page: number;
  total: number;
  onPageChange: (page: number) => void;
}

/** The way on and back at the foot of a tour, with its dots between them. */
export function PagerArrows({ page, total, onPageChange }: PagerArrowsProps) {
  /** A double tap turns one page. */
  function turn(event: MouseEvent, by: number): void {
    if (isSecondTap(event)) return;
    notePress(event);
    onPageChange(page + by);
  }

  return (
    <div className={styles.arrows}>
      <IconButton
        name="Back-01"
        label={translateText("BACK")}
        disabled={page === 0}
        onClick={(event) => turn(event, -1)}
      />
      <PaginationComponent
        staticPagination={total <= MOST_DOTS}
        index={page}
        total={total}
        scrollTo={onPageChange}
      />
      <IconButton
        name="Back-01"
        label={translateText("NEXT")}
        className={styles.forward}
        disabled={page >= total - 1}
        onClick={(event) => turn(event, 1)}
      />
    </div>
  );
}
