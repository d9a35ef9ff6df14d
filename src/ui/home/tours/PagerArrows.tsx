import { useRef } from "react";
import { translateText } from "@/core/texts";
import { IconButton } from "@/ui/kit/buttons/IconButton";
import { PaginationComponent } from "./PaginationComponent";
import styles from "./tours.module.css";

/** A double tap turns one page. */
const REST_MS = 400;
/** More dots than this don't fit between the arrows on a small phone. */
const MOST_DOTS = 3;

interface PagerArrowsProps {
  page: number;
  total: number;
  onPageChange: (page: number) => void;
}

/** The way on and back at the foot of a tour, with its dots between them. */
export function PagerArrows({ page, total, onPageChange }: PagerArrowsProps) {
  const restsUntil = useRef(0);

  function turn(by: number): void {
    if (performance.now() < restsUntil.current) return;
    restsUntil.current = performance.now() + REST_MS;
    onPageChange(page + by);
  }

  return (
    <div className={styles.arrows}>
      <IconButton
        name="Back-01"
        label={translateText("BACK")}
        disabled={page === 0}
        onClick={() => turn(-1)}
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
        onClick={() => turn(1)}
      />
    </div>
  );
}
