import { translateText } from "@/core/texts";
import { returnTimeFormat } from "@/services/texts/timeLabels";
import { classNames } from "@/ui/kit/classNames";
import type { MessageRecord } from "@/wire/records/message";
import { type Marks, marksLabel, marksOf } from "./deliveryMarks";
import styles from "./marks.module.css";

const MARK_SIDE = 4.5;
const MARK_PLACES = [0, 7.5, 16];

export function SentDeliverDots({ marks }: { marks: Marks }) {
  return (
    <svg role="img" aria-label={translateText(marksLabel(marks))} className={styles.marks}>
      {MARK_PLACES.map((x, index) => (
        <rect
          key={x}
          x={x}
          width={MARK_SIDE}
          height={MARK_SIDE}
          className={marks[index] ? styles.filled : undefined}
        />
      ))}
    </svg>
  );
}

export function MessageTime({ time, className }: { time: string; className?: string }) {
  return (
    <time dir="ltr" className={className}>
      {returnTimeFormat(time, false, true)}
    </time>
  );
}

export function EditedTextComponent({ isEdited }: { isEdited: boolean }) {
  return isEdited && <span className={styles.edited}>{translateText("EDITED")}</span>;
}

interface MetaProps {
  message: MessageRecord;
  /** No bubble lies under it, so it stands on a small plate of its own. */
  isBackgroundApplied?: boolean;
}

/** Time and marks. After a text they share its last line when there is room. */
export function BubbleMeta({ message, isBackgroundApplied }: MetaProps) {
  return (
    <span className={classNames(styles.meta, isBackgroundApplied && styles.plate)}>
      <EditedTextComponent isEdited={message.edited} />
      <MessageTime time={message.time} />
      {message.isMine && <SentDeliverDots marks={marksOf(message)} />}
    </span>
  );
}
