import type { ReactNode } from "react";
import { classNames } from "../classNames";
import { Engraving, type Illustration } from "../marks/Engraving";
import styles from "./EmptyState.module.css";

type EmptyStateProps = Illustration & {
  text: string;
  className?: string;
  "data-testid"?: string;
  /** At most one button. */
  children?: ReactNode;
};

export function EmptyState({
  text,
  className,
  children,
  "data-testid": testId,
  ...illustration
}: EmptyStateProps) {
  return (
    <div className={classNames(styles.empty, className)} data-testid={testId}>
      <Engraving {...illustration} className={styles.faint} />
      <p className={styles.text}>{text}</p>
      {children}
    </div>
  );
}
