import { translateText } from "@/core/texts";
import type { BubbleProps } from "../bubbles/frame/bubbleProps";
import { MessageTime } from "../bubbles/marks/BubbleMeta";
import { useChat } from "../session/context";
import { peerName } from "../session/peer";
import { EraseMessageCross, Notice } from "./Notice";
import styles from "./notices.module.css";
import { captureHasTime, captureText, inviteText, timerSecondsOf, timerText } from "./noticeTexts";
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

export function KeyChanged({ message }: BubbleProps) {
  const name = useChat(peerName);
  const text = message.content
    ? translateText("MESSAGES_UNREADABLE")
    : translateText("KEY_CHANGED_NOTICE", name);
  return (
    <p data-testid="keyChangedComponent_Text_1" className={styles.keyChanged}>
      {text}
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
