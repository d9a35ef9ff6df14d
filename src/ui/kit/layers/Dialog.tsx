import { type ReactNode, useId } from "react";
import { classNames } from "../classNames";
import styles from "./Dialog.module.css";
import { Layer, type LayerPlace, Scrim } from "./Layer";
import { type PresenceProps, usePresence } from "./usePresence";

interface DialogCardProps {
  title?: string;
  message?: string;
  messageId?: string;
  /** Stands between the message and the buttons. */
  children?: ReactNode;
  /** Two that fit stand side by side; otherwise they are stacked. */
  buttons?: ReactNode;
  className?: string;
}

/** The card alone, for a modal that brings its own layer. */
export function DialogCard(props: DialogCardProps) {
  return (
    <div className={classNames(styles.card, props.className)}>
      {props.title && <h2 className={styles.title}>{props.title}</h2>}
      {props.message && (
        <p id={props.messageId} className={styles.message}>
          {props.message}
        </p>
      )}
      {props.children}
      {props.buttons && <div className={styles.buttons}>{props.buttons}</div>}
    </div>
  );
}

interface DialogProps extends PresenceProps, LayerPlace, Omit<DialogCardProps, "messageId"> {
  role?: "dialog" | "alertdialog";
  /** A tap outside does nothing; Escape and the back key still call `onClose`. */
  insistent?: boolean;
}

export function Dialog(props: DialogProps) {
  const messageId = useId();
  const saysMore = Boolean(props.message) && props.message !== props.label;
  if (!usePresence(props.open, props.onClosed)) return null;
  return (
    <Layer
      rank={props.rank}
      priority={props.priority}
      role={props.role}
      label={props.label}
      describedBy={saysMore ? messageId : undefined}
      data-testid={props["data-testid"]}
      closing={!props.open}
      onDismiss={props.onClose}
      className={styles.centred}
    >
      <Scrim onPress={props.insistent ? undefined : props.onClose} />
      <DialogCard {...props} messageId={messageId} />
    </Layer>
  );
}
