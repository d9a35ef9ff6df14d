/** What may stand above a message: its day, and in a group its sender. */
import { returnTimeDaySeperator } from "@/services/texts/timeLabels";
import type { MessageRecord } from "@/wire/records/message";
import { useAuthor } from "../bubbles/people/author";
import styles from "./list.module.css";

export function ChatTimeBanner({ time }: { time: string }) {
  return <h2 className={styles.day}>{returnTimeDaySeperator(time, true)}</h2>;
}

export function UserNameForGroupMessage({ message }: { message: MessageRecord }) {
  const { name, color } = useAuthor(message);
  // The bubble says its author's name to a screen reader.
  return (
    <p aria-hidden className={styles.sender} style={{ "--member": color }}>
      {name}
    </p>
  );
}
