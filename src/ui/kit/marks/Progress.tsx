import { translateText } from "@/core/texts";
import { classNames, px } from "../classNames";
import styles from "./Progress.module.css";

export function ActivityIndicator({ size, className }: { size?: number; className?: string }) {
  return (
    <span
      role="progressbar"
      aria-label={translateText("LOADING")}
      data-progress
      className={classNames(styles.spinner, className)}
      style={{ "--spinner": px(size) }}
    />
  );
}

interface ProgressBarProps {
  /** What is under way, for whoever can't see the bar. */
  label: string;
  total: number;
  completed: number;
  /** Taller and round, for a card or a page of its own. */
  variant?: "track";
  /** How much is left isn't known. */
  indeterminate?: boolean;
  className?: string;
}

export function ProgressBar({ total, completed, indeterminate, ...bar }: ProgressBarProps) {
  const done = total > 0 ? Math.min(Math.max(completed / total, 0), 1) : 0;
  return (
    <div
      role="progressbar"
      aria-label={bar.label}
      aria-valuenow={indeterminate ? undefined : Math.round(done * 100)}
      data-progress
      className={classNames(
        styles.bar,
        bar.variant && styles.thick,
        indeterminate && styles.sliding,
        bar.className,
      )}
    >
      <i style={{ "--done": done }} />
    </div>
  );
}

interface BarLoaderProps {
  color1?: string;
  color2?: string;
  height?: number;
  barWidth?: number;
  /** Covers the middle, so that a thin ring of the moving colours is left. */
  isCircular?: boolean;
  circularOverlayColor?: string;
  className?: string;
}

export function CustomBarLoader(props: BarLoaderProps) {
  return (
    <div
      role="progressbar"
      aria-label={translateText("LOADING")}
      data-progress
      className={classNames(styles.track, props.isCircular && styles.circular, props.className)}
      style={{
        height: props.height,
        "--loader-first": props.color1,
        "--loader-second": props.color2,
        "--bar": px(props.barWidth),
        "--cover": props.circularOverlayColor,
      }}
    >
      <i className={styles.first} />
      <i className={styles.second} />
    </div>
  );
}
