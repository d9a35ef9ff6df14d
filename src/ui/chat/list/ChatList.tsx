import { type ReactNode, useEffect, useMemo, useState } from "react";
import { translateText } from "@/core/texts";
import { dateAndZone, useByClock } from "@/ui/kit/useByClock";
import { useChat } from "../session/context";
import { type Ahead, keyOf, withAhead } from "../session/messageWindow";
import { isInGroup, peerName } from "../session/peer";
import styles from "./list.module.css";
import { MessageRow } from "./MessageRow";
import { NewsAnnouncer } from "./NewsAnnouncer";
import { rowsOf } from "./rows";
import { ScrollToBottomButton } from "./ScrollToBottomButton";
import { useKeptFocus } from "./useKeptFocus";
import { useListScroll } from "./useListScroll";
import { useScrollEffects } from "./useScrollEffects";

/** How long the chat takes to slide in. */
const OPENING_MS = 400;

const NONE: readonly Ahead[] = [];

/** The first paint doesn't wait for rows that are out of sight. */
function useHasOpened(): boolean {
  const [hasOpened, setOpened] = useState(false);
  useEffect(() => {
    const timer = setTimeout(setOpened, OPENING_MS, true);
    return () => clearTimeout(timer);
  }, []);
  return hasOpened;
}

/** The children show while the chat is empty. */
export function ChatList({ children }: { children?: ReactNode }) {
  const held = useChat((state) => state.messages);
  const ahead = useChat((state) => (state.hasNewer ? NONE : state.shownAhead));
  const messages = useMemo(() => withAhead(held, ahead), [held, ahead]);
  const isGroup = useChat(isInGroup);
  const isCovered = useChat((state) => state.covers > 0);
  const showsSaved = useChat((state) => state.isNoteToSelf && !state.hasNewer);
  const name = useChat(peerName);
  const day = useByClock(dateAndZone);
  // biome-ignore lint/correctness/useExhaustiveDependencies: which of them open a day is the time zone's to say
  const rows = useMemo(() => rowsOf(messages, isGroup), [messages, isGroup, day]);
  const isEmpty = rows.length === 0;
  // The same elements in every frame of a scroll, so that rows which stay are skipped.
  const drawn = useMemo(
    () => rows.map((row) => <MessageRow key={keyOf(row.message)} {...row} day={day} />),
    [rows, day],
  );
  const isOpen = useHasOpened();
  const { isAway, mounted, scroller, content, space, room } = useListScroll(rows, isOpen);
  const hand = useScrollEffects();
  const keepFocus = useKeptFocus(rows, scroller);

  return (
    <div className={styles.list} inert={isCovered}>
      <div
        {...hand}
        ref={scroller}
        onFocus={keepFocus}
        role="log"
        aria-live="off"
        aria-label={translateText("CHAT_MESSAGES_WITH", name)}
        // biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard scrolls what has the focus
        tabIndex={0}
        className={styles.scroller}
        data-testid="chatList"
      >
        <div ref={content} className={styles.content}>
          <div ref={space} className={styles.space}>
            {isEmpty && children}
          </div>
          {drawn.slice(mounted.start, mounted.end)}
          <div ref={room} />
          {showsSaved && !isEmpty && <p className={styles.saved}>{translateText("SAVED")}</p>}
        </div>
      </div>
      <ScrollToBottomButton isShown={isAway} />
      <NewsAnnouncer />
    </div>
  );
}
