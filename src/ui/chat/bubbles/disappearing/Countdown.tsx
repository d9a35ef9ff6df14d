/*
 * Shows the time left of a disappearing message, or a plain icon while there is none to show. It
 * also drives the start: a bubble that is seen starts the clock, the session reloads, and the
 * message comes back with the start time from which the timer counts.
 */
import { type RefObject, useEffect } from "react";
import { inBackground } from "@/core/debugLog";
import { translateText } from "@/core/texts";
import { Icon } from "@/ui/kit/icons/Icon";
import type { MessageRecord } from "@/wire/records/message";
import { useChatSession, useIsSeen } from "../../session/context";
import styles from "./Countdown.module.css";
import { startClock } from "./clock";
import { isClockWaiting, startsWhenShown } from "./clockRules";
import { getMessageTimerSide } from "./expiry";
import { TimerComponent } from "./TimerComponent";

interface CountdownProps {
  message: MessageRecord;
  bubble: RefObject<Element | null>;
  isReadable: boolean;
}

/** The ring beside a disappearing message. It starts the clock when the bubble is really seen. */
export function Countdown({ message, bubble, isReadable }: CountdownProps) {
  const session = useChatSession();
  const startsNow = isReadable && startsWhenShown(message);
  // Once the clock no longer waits, this condition is false and seeing the bubble has nothing left
  // to start.
  const isSeen = useIsSeen(bubble, startsNow && isClockWaiting(message));

  useEffect(() => {
    if (!isSeen) return;
    // The reload has to follow the start, or it could read the message without its new time.
    const starting = startClock(message).then(() => session.reload());
    inBackground("Starting a message’s clock", starting);
  }, [isSeen, message, session]);

  // A voice note that was not played yet, for instance: its clock starts on opening, so the icon
  // stands there and not the full duration.
  const isUnopened = !message.bubbleMessageAddedTime && !startsWhenShown(message);
  if (isUnopened || !getMessageTimerSide(message).showTimer) {
    return (
      <span className={styles.countdown}>
        <Icon name="Disappearing-Message-01" label={translateText("DISAPPEARS_ONCE_SEEN")} />
      </span>
    );
  }
  return (
    <TimerComponent
      data={message.duration}
      startTimer={message.bubbleMessageAddedTime}
      className={styles.countdown}
    />
  );
}
