/*
 * Fills a place that has nothing to show with a faint engraving, a text and perhaps a way on.
 * Props not taken out by name go to `Engraving`, so a new prop of this component must be named in
 * the destructuring.
 */
import type { ReactNode } from "react";
import { classNames } from "../classNames";
import { Engraving, type Illustration } from "../marks/Engraving";
import styles from "./EmptyState.module.css";

type EmptyStateProps = Illustration & {
  title?: string;
  text: string;
  className?: string;
  "data-testid"?: string;
  /** The way on: as a rule, one button. */
  children?: ReactNode;
};

export function EmptyState({
  title,
  text,
  className,
  children,
  "data-testid": testId,
  ...illustration
}: EmptyStateProps) {
  return (
    <div className={classNames(styles.empty, className)} data-testid={testId}>
      <Engraving {...illustration} className={styles.faint} />
      <div className={styles.text}>
        {title && <h2 className={styles.title}>{title}</h2>}
        <p>{text}</p>
      </div>
      {children}
    </div>
  );
}
