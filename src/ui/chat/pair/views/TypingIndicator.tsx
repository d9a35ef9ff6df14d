import { useEffect, useLayoutEffect, useRef, useState } from "react";
import { presenceChannel, stopTypingChannel, typingChannel } from "@/core/channels";
import { subscribeTo } from "@/core/events";
import { translateText } from "@/core/texts";
import { userOfflineEvent } from "@/wire/socket/presence";
import { slideEnd } from "../../list/slideEnd";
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

/** It takes its room in the list at once, and only the picture moves: a running scroll goes on. */
export function TypingIndicator() {
  const name = usePair(peerName);
  const isTyping = useIsTyping(usePair(({ peer }) => peer.person.userNumber));
  const place = useRef<HTMLDivElement>(null);
  const height = useRef(0);
  // biome-ignore lint/correctness/useExhaustiveDependencies: opening and closing are the occasions
  useLayoutEffect(() => {
    if (!place.current) return;
    const { offsetHeight } = place.current;
    slideEnd(place.current, offsetHeight - height.current);
    height.current = offsetHeight;
  }, [isTyping]);
  return (
    <div ref={place} role="status" className={styles.place}>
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
