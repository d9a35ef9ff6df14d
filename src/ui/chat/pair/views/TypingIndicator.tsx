import { useEffect, useState } from "react";
import { presenceChannel, stopTypingChannel, typingChannel } from "@/core/channels";
import { subscribeTo } from "@/core/events";
import { translateText } from "@/core/texts";
import { userOfflineEvent } from "@/wire/socket/presence";
import { peerName } from "../../session/peer";
import { usePair } from "../context";
import styles from "./TypingIndicator.module.css";

const SHOWN_AFTER_LAST_KEY_MS = 5000;

function useIsTyping(userNumber: string): boolean {
  const [isTyping, setTyping] = useState(false);
  useEffect(() => {
    let timer: ReturnType<typeof setTimeout> | undefined;
    function hide(): void {
      clearTimeout(timer);
      setTyping(false);
    }
    function show(): void {
      clearTimeout(timer);
      timer = setTimeout(hide, SHOWN_AFTER_LAST_KEY_MS);
      setTyping(true);
    }
    const endings = [
      subscribeTo(typingChannel(userNumber), show),
      subscribeTo(stopTypingChannel(userNumber), hide),
      subscribeTo(presenceChannel(userOfflineEvent(userNumber)), hide),
      hide,
    ];
    return () => {
      for (const end of endings) end();
    };
  }, [userNumber]);
  return isTyping;
}

export function TypingIndicator() {
  const name = usePair(peerName);
  const isTyping = useIsTyping(usePair(({ peer }) => peer.person.userNumber));
  return (
    <div role="status" className={styles.place} data-open={isTyping || undefined}>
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
