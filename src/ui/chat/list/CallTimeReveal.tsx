/*
 * Turns a sideways drag on one call into CSS variables on the list around it. Since they are set
 * on the list, its rows inherit them and can move together without React rendering again.
 */
import { type ReactNode, useRef } from "react";
import { returnTimeFormat } from "@/services/texts/timeLabels";
import { useDrag } from "@/ui/kit/gestures/useDrag";
import styles from "./list.module.css";

const FURTHEST_SHARE = 0.2;

/** Dragging one call to the left slides in the time of every call on screen. */
export function CallTimeReveal({ time, children }: { time: string; children: ReactNode }) {
  const element = useRef<HTMLDivElement>(null);
  // Looked up at each use, because the ref is null until the element is mounted.
  const list = () => element.current?.closest<HTMLElement>("[role=log]");
  const drag = useDrag({
    axis: "x",
    onMove(distance) {
      const furthest = (list()?.clientWidth ?? 0) * FURTHEST_SHARE;
      // Only a drag to the left counts. In a list 400 px wide the limit is 80: -50 gives 50px,
      // -120 gives 80px, and 30 gives 0px.
      list()?.style.setProperty("--reveal", `${Math.min(Math.max(-distance, 0), furthest)}px`);
      list()?.style.setProperty("--reveal-time", "0s");
    },
    onEnd() {
      // Removed instead of set to zero, so that the stylesheet's own values hold again.
      list()?.style.removeProperty("--reveal");
      list()?.style.removeProperty("--reveal-time");
    },
  });
  return (
    <div {...drag} ref={element} className={styles.call}>
      {children}
      <time className={styles.callTime}>{returnTimeFormat(time, false, true)}</time>
    </div>
  );
}
