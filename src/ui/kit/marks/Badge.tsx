import { classNames } from "../classNames";
import styles from "./Badge.module.css";

interface BadgeProps {
  /** Shown as it is; callers shorten large counts. */
  count: string | number;
  /** `alert` is the small red one of tabs, `unread` the indigo one of rows. */
  variant?: "alert" | "unread";
  className?: string;
  "data-testid"?: string;
}

export function Badge({ count, variant = "alert", className, ...rest }: BadgeProps) {
  return (
    <span {...rest} className={classNames(styles.badge, styles[variant], className)}>
      {count}
    </span>
  );
}

interface DotProps {
  /** Unless the control around it says what the dot means. */
  label?: string;
  className?: string;
}

export function Dot({ label, className }: DotProps) {
  return (
    <span className={classNames(styles.dot, className)}>
      {label && <span className="unseen">{label}</span>}
    </span>
  );
}

export function PulseAnimation({ className }: { className?: string }) {
  return <Dot className={classNames(styles.pulse, className)} />;
}
