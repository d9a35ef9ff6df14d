import { useHasFailedHere } from "@/core/media/failedHere";
import { translateText } from "@/core/texts";
import { returnTimeFormat } from "@/services/texts/timeLabels";
import { classNames } from "@/ui/kit/classNames";
import type { MessageRecord } from "@/wire/records/message";
import { hasUploadFailed, type Marks, marksLabel, marksOf } from "../../message/deliveryMarks";
import styles from "./marks.module.css";

export function SentDeliverDots({ marks }: { marks: Marks }) {
  const [stored, sent, delivered] = marks;
  return (
    <span
      role="img"
      aria-label={translateText(marksLabel(marks))}
      className={classNames(
        styles.marks,
        stored && styles.stored,
        sent && styles.sent,
        delivered && styles.delivered,
      )}
    />
  );
}

/**
 * The marks of a message whose file hasn't gone out yet: only these follow the connection and its
 * tries.
 */
function UnsentMarks({ message }: { message: MessageRecord }) {
  return <SentDeliverDots marks={marksOf(message, useHasFailedHere(message))} />;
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
  /** No bubble lies under the time, so it stands on a small plate of its own. */
  isBackgroundApplied?: boolean;
}

/** Time and marks. After a text they share its last line when there is room. */
export function BubbleMeta({ message, isBackgroundApplied }: MetaProps) {
  const marks = hasUploadFailed(message) ? (
    <UnsentMarks message={message} />
  ) : (
    <SentDeliverDots marks={marksOf(message)} />
  );
  return (
    <span className={classNames(styles.meta, isBackgroundApplied && styles.plate)}>
      <EditedTextComponent isEdited={message.edited} />
      <MessageTime time={message.time} />
      {message.isMine && marks}
    </span>
  );
}
