/*
 * Draws the author of a quoted message, and below either the message in short or the reason why it
 * can't be shown. A reason also takes away the edited mark and the timer. The same component
 * serves in a reply and above the composer, where it has a single line, no edited mark and a clock
 * icon before the timer.
 */
import { useReducer } from "react";
import { translateText } from "@/core/texts";
import { getAccurateTime } from "@/core/time/clock";
import { classNames } from "@/ui/kit/classNames";
import { Icon } from "@/ui/kit/icons/Icon";
import type { MessageRecord } from "@/wire/records/message";
import { deadlineOf } from "../disappearing/expiry";
import { TimerComponent } from "../disappearing/TimerComponent";
import { useAuthor } from "../people/author";
import { QuoteBody } from "./QuoteBody";
import styles from "./quote.module.css";
import { absenceOf } from "./quoteRules";

const LINES = 3;

interface QuoteProps {
  /** The quoted message. */
  message: MessageRecord;
  /** The quote stands above the composer, in one line. */
  isReplyingonMessage?: boolean;
  /**
   * Left out, it is 1 above the composer and 3 elsewhere. RepliedMessageParentComponent passes 1
   * for a quote that was read late.
   */
  lines?: number;
}

/** Who wrote a quoted message, and what. */
export function RepliedMessageComponent({
  message,
  isReplyingonMessage,
  lines = isReplyingonMessage ? 1 : LINES,
}: QuoteProps) {
  // The count itself is never read. The timer calls this so that absenceOf is asked again with a
  // later time, and the words give way to the notice.
  const [, redraw] = useReducer((count: number) => count + 1, 0);
  const { name, isStranger } = useAuthor(message);
  const absence = absenceOf(message, getAccurateTime());

  return (
    <span className={styles.quoted}>
      <span className="grow">
        <b className={classNames("one-line", styles.sender, isStranger && styles.unsaved)}>
          {name}
        </b>
        <span dir="auto" className={styles.body}>
          {absence ? (
            <i>{translateText(absence)}</i>
          ) : (
            <QuoteBody message={message} lines={lines} />
          )}
        </span>
      </span>
      {!absence && message.edited && !isReplyingonMessage && (
        <small className={styles.aside}>{translateText("EDITED")}</small>
      )}
      {!absence && deadlineOf(message) !== null && (
        <span className={classNames(styles.aside, styles.timer)}>
          {isReplyingonMessage && <Icon name="Time-01" size={14} />}
          <TimerComponent
            data={message.duration}
            startTimer={message.bubbleMessageAddedTime}
            callback={redraw}
          />
        </span>
      )}
    </span>
  );
}
