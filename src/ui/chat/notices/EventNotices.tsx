/*
 * Turns four kinds of chat event into notices: screen captures, changed keys, invitations and the
 * disappearing-message timer. Each component asks useViewer who is reading and passes that with
 * the message to a function that chooses the words, leaving only icon, time and cross to be
 * settled here.
 */
import type { BubbleProps } from "../bubbles/frame/bubbleProps";
import { MessageTime } from "../bubbles/marks/BubbleMeta";
import { EraseMessageCross, Notice } from "./Notice";
import styles from "./notices.module.css";
import {
  captureHasTime,
  captureText,
  inviteText,
  keyChangedText,
  timerSecondsOf,
  timerText,
} from "./noticeTexts";
import { useViewer } from "./useViewer";

export function ScreenShotComponent({ message }: BubbleProps) {
  const viewer = useViewer(message);
  return (
    <Notice icon="warning" end={<EraseMessageCross message={message} />}>
      {captureText(message, viewer)}{" "}
      {captureHasTime(message) && <MessageTime time={message.time} className={styles.time} />}
    </Notice>
  );
}

/**
 * Stands outside the Notice pill and has no cross, unlike the others here.
 */
export function KeyChanged({ message }: BubbleProps) {
  return (
    <p data-testid="keyChangedComponent_Text_1" className={styles.keyChanged}>
      {keyChangedText(message, useViewer(message))}
    </p>
  );
}

export function InviteMessage({ message }: BubbleProps) {
  return (
    <Notice textId="inviteLinkMsg_Text_1" end={<EraseMessageCross message={message} />}>
      {inviteText(message, useViewer(message))}
    </Notice>
  );
}

export function BubbleSettingMessage({ message }: BubbleProps) {
  const text = timerText(message, useViewer(message));
  // The hook has already run above, so returning here keeps the order of hooks. A 60-second timer
  // set in a group, for instance, has no text.
  if (!text) return null;
  return (
    <Notice
      icon={timerSecondsOf(message) === 0 ? "Disappearing-Message-01" : "timer"}
      tone="fading"
      end={<EraseMessageCross message={message} />}
    >
      {text}
    </Notice>
  );
}
