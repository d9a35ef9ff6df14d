import type { ReactNode } from "react";
import { classNames, px } from "@/ui/kit/classNames";
import styles from "./transfer.module.css";

interface RingProps {
  /** At 0 a short arc goes round. */
  percent: number;
  label: string;
  size?: number;
  hideText?: boolean;
  className?: string;
  /** In the middle, in place of the figure. */
  children?: ReactNode;
}

/** Drawn in the colour of the text around it. */
export function ProgressRing(props: RingProps) {
  const { percent, label, size, hideText, className, children } = props;
  const whole = Math.round(Math.min(Math.max(percent, 0), 100));
  return (
    <span
      role="progressbar"
      aria-label={label}
      aria-valuenow={whole || undefined}
      data-progress
      className={classNames(styles.ring, whole === 0 && styles.waiting, className)}
      style={{ "--ring": px(size), "--arc": whole || 25 }}
    >
      <svg aria-hidden viewBox="0 0 100 100">
        <circle cx="50" cy="50" r="45" />
        <circle cx="50" cy="50" r="45" pathLength="100" />
      </svg>
      {children || (!hideText && whole > 0 && `${whole}%`)}
    </span>
  );
}
