import type { ComponentProps, ReactNode } from "react";
import { classNames } from "../classNames";
import { useLongPress } from "../gestures/useLongPress";
import styles from "./ListRow.module.css";

interface ListRowProps extends Omit<ComponentProps<"button">, "title" | "children"> {
  /** The avatar, with a selection mark before it where there is one. */
  leading?: ReactNode;
  title: ReactNode;
  /** At the end of the first line. */
  time?: ReactNode;
  /** The second line: text, or icons and a `one-line` span. */
  subtitle?: ReactNode;
  /** At the end of the second line: marks and the unread badge. */
  marks?: ReactNode;
  /** Behind both lines: whether the row is chosen. */
  choice?: ReactNode;
  /** Buttons of their own at the row's end, outside its press target. */
  actions?: ReactNode;
  unread?: boolean;
  onLongPress?: (row: HTMLElement) => void;
}

/** The row of chats, contacts and calls. `--size-row` and `--rule-from` fit it to other avatars. */
export function ListRow({
  leading,
  title,
  time,
  subtitle,
  marks,
  choice,
  actions,
  unread,
  onLongPress,
  className,
  ...button
}: ListRowProps) {
  const longPress = useLongPress(onLongPress);
  return (
    <div
      data-disabled={button.disabled || undefined}
      className={classNames(styles.row, unread && styles.unread, className)}
    >
      <button type="button" {...longPress} {...button} className={styles.target}>
        {leading}
        <span className={styles.lines}>
          <span className={classNames(styles.line, Boolean(time) && styles.timed)}>
            <span className={classNames(styles.name, "one-line grow")}>{title}</span>
            {time && <span className={styles.time}>{time}</span>}
          </span>
          {(subtitle || marks) && (
            <span className={styles.line}>
              <span className={classNames(styles.line, styles.preview, "grow")}>
                {typeof subtitle === "string" ? (
                  <span className="one-line">{subtitle}</span>
                ) : (
                  subtitle
                )}
              </span>
              {marks}
            </span>
          )}
        </span>
        {choice}
      </button>
      {actions && <div className={styles.actions}>{actions}</div>}
    </div>
  );
}
