/*
 * Shows three dots while the partner types. Events for the partner's number set or clear a marker,
 * the id of the newest message at the latest typing event. The view compares the newest received
 * id with that marker, and a higher id closes the dots during render, without waiting for a stop
 * event or the timer.
 */
import { useEffect, useState } from "react";
import { presenceChannel, stopTypingChannel, typingChannel } from "@/core/channels";
import { subscribeTo } from "@/core/events";
import { translateText } from "@/core/texts";
import { userOfflineEvent } from "@/wire/socket/presence";
import { peerName } from "../../session/peer";
import { usePair, usePairSession } from "../context";
import styles from "./TypingIndicator.module.css";

const SHOWN_AFTER_LAST_KEY_MS = 5000;

/** While the partner types, the id of the newest message of before that; 0 in an empty chat. */
function useTypingAfter(userNumber: string): number | undefined {
  const session = usePairSession();
  const [typingAfter, setTypingAfter] = useState<number>();
  useEffect(() => {
    let timer: ReturnType<typeof setTimeout> | undefined;
    function hide(): void {
      clearTimeout(timer);
      setTypingAfter(undefined);
    }
    function show(): void {
      // Each typing event starts the five seconds anew, so steady typing keeps the dots and a
      // missed stop event can't leave them standing.
      clearTimeout(timer);
      timer = setTimeout(hide, SHOWN_AFTER_LAST_KEY_MS);
      // With 41 as the newest id the marker is 41. Message 42 then replaces the dots, and typing
      // after it moves the marker to 42, so they show again.
      setTypingAfter(session.get().newest?.id ?? 0);
    }
    // The last entry, hide, isn't a subscription: on cleanup it clears the timer and the marker,
    // so a former partner's dots don't carry over.
    const endings = [
      subscribeTo(typingChannel(userNumber), show),
      subscribeTo(stopTypingChannel(userNumber), hide),
      subscribeTo(presenceChannel(userOfflineEvent(userNumber)), hide),
      hide,
    ];
    return () => {
      for (const end of endings) end();
    };
  }, [userNumber, session]);
  return typingAfter;
}

export function TypingIndicator() {
  const name = usePair(peerName);
  const typingAfter = useTypingAfter(usePair(({ peer }) => peer.person.userNumber));
  // A message of mine counts as 0, so sending one doesn't pass for the partner's answer.
  const received = usePair(({ newest }) => (newest && !newest.isMine ? newest.id : 0));
  // The message takes the dots' place in the same frame, or the chat would jump up and sink back.
  const isReplaced = typingAfter !== undefined && received > typingAfter;
  const isTyping = typingAfter !== undefined && !isReplaced;
  return (
    <div
      role="status"
      className={styles.place}
      data-open={isTyping || undefined}
      data-replaced={isReplaced || undefined}
    >
      {isTyping && (
        <div className={styles.bubble} data-testid="typingIndicator">
          <i />
          <i />
          <i />
          <span className="unseen">{translateText("IS_TYPING", name)}</span>
        </div>
      )}
    </div>
  );
}
