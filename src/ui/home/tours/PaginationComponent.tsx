import { useEffect, useRef, useState } from "react";
import { PageDots } from "@/ui/kit/frame/Pager";
import styles from "./tours.module.css";

interface PaginationProps {
  index: number;
  total: number;
  scrollTo: (page: number) => void;
  /** All dots at once and of one size. Otherwise the dots slide, for long shows. */
  staticPagination?: boolean;
}

/** So many dots shrink at the far end; so many pages count as near an end. */
const END = 6;

/** `fromEnd` is 0 for the farthest dot. */
function dotSize(fromEnd: number): number | undefined {
  if (fromEnd >= END) return undefined;
  return fromEnd === END - 1 ? 6 : 4;
}

function SlidingDots({ index, total, scrollTo }: PaginationProps) {
  const strip = useRef<HTMLDivElement>(null);
  const [shrinksLeft, setShrinksLeft] = useState(false);
  useEffect(() => {
    if (index < END || index >= total - END) setShrinksLeft(index >= END);
    const box = strip.current;
    box?.scrollTo({ left: ((index + 0.5) / total) * box.scrollWidth - box.clientWidth / 2 });
  }, [index, total]);

  return (
    <div ref={strip} className={styles.strip}>
      <PageDots
        count={total}
        page={index}
        sizeOf={(page) => dotSize(shrinksLeft ? page : total - 1 - page)}
        onPageChange={scrollTo}
      />
    </div>
  );
}

export function PaginationComponent(props: PaginationProps) {
  if (!props.staticPagination) return <SlidingDots {...props} />;
  return <PageDots count={props.total} page={props.index} onPageChange={props.scrollTo} />;
}
