import { translateText } from "@/core/texts";
import { classNames } from "@/ui/kit/classNames";
import type { BubbleProps } from "./bubbleProps";
import styles from "./list.module.css";

/** Stands in for a kind of message that has no bubble yet. */
export function UnavailableMessage({ message }: BubbleProps) {
  return (
    <p className={classNames(styles.unavailable, message.isMine && styles.own)}>
      {translateText("MESSAGE_KIND_UNAVAILABLE")}
    </p>
  );
}
