/*
 * Previews the bubble colours with one received and one sent message, built as message records and
 * drawn by the chat's own Bubble. The records live only in this component's state, so a change of
 * colours draws the same messages anew.
 */
import { useState } from "react";
import { currentUserNumber } from "@/core/account";
import { translateText } from "@/core/texts";
import { getAccurateTime } from "@/core/time/clock";
import { EMsgTypes } from "@/wire/enums";
import { type MessageRecord, messageFrom } from "@/wire/records/message";
import { Bubble } from "../../bubbles/frame/Bubble";
import { BubbleMeta } from "../../bubbles/marks/BubbleMeta";
import styles from "./theme.module.css";

function sample(content: string, isMine: boolean): MessageRecord {
  // One reading of the clock serves both time and created, so the two can't differ.
  const time = String(getAccurateTime());
  const user = isMine ? currentUserNumber() : "";
  return messageFrom({ type: EMsgTypes.text, content, user, isMine, time, created: time });
}

/** A few bubbles as the chat would draw them. */
export function SampleChat({ title, colors }: { title: string; colors: string }) {
  // The initialiser runs once, so the messages and their times stay put while the person tries
  // colours.
  const [messages] = useState(() => [
    sample(translateText("SAMPLE_RECEIVED"), false),
    sample(translateText("SAMPLE_SENT"), true),
  ]);
  // The inert attribute keeps the sample from taking clicks or focus. The content serves as the
  // React key, so the two sample texts must differ.
  return (
    <div inert className={styles.sample}>
      <p className={styles.pill}>{title}</p>
      {messages.map((message) => (
        <Bubble
          key={message.content}
          message={message}
          theme={colors}
          isFirstInRun
          showArrow
          className={message.isMine ? styles.own : undefined}
        >
          {message.content}
          <BubbleMeta message={message} />
        </Bubble>
      ))}
    </div>
  );
}
