import { useReducer } from "react";
import { translateText } from "@/core/texts";
import { getAccurateTime } from "@/core/time/clock";
import { classNames } from "@/ui/kit/classNames";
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
  /** The short form that stands above the composer. */
  isReplyingonMessage?: boolean;
}

/** Who wrote a quoted message, and what. */
export function RepliedMessageComponent({ message, isReplyingonMessage }: QuoteProps) {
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
            <QuoteBody message={message} lines={isReplyingonMessage ? 1 : LINES} />
          )}
        </span>
      </span>
      {!absence && message.edited && !isReplyingonMessage && (
        <small className={styles.aside}>{translateText("EDITED")}</small>
      )}
      {!absence && deadlineOf(message) !== null && (
        <TimerComponent
          data={message.duration}
          startTimer={message.bubbleMessageAddedTime}
          callback={redraw}
          className={classNames(styles.aside, styles.timer)}
        />
      )}
    </span>
  );
}
