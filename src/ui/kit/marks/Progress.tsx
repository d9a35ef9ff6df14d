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
