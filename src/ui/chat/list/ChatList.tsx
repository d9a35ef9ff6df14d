import { type ReactNode, useEffect, useMemo, useState } from "react";
import { type CustomItemComponentProps, Virtualizer } from "virtua";
import { translateText } from "@/core/texts";
import type { MessageRecord } from "@/wire/records/message";
import { useAuthor } from "../bubbles/people/author";
import { useChat } from "../session/context";
import { isInGroup, peerName } from "../session/peer";
import styles from "./list.module.css";
import { MessageRow } from "./MessageRow";
import { rowsOf } from "./rows";
import { ScrollToBottomButton } from "./ScrollToBottomButton";
import { useListScroll } from "./useListScroll";

const USUAL_ROW_HEIGHT = 56;
/**
 * Screens of rows that are mounted beyond the edge towards which the list moves. A row is mounted a
 * frame after the scroll that asks for it and measured in the next, and the list catches up at once
 * only when a frame moves it by more than a screen. A row that is measured in sight pushes the others.
 */
const SCREENS_AHEAD = 2;

/** The screen has slid in by then. */
const OPENING_MS = 400;

/** The first paint doesn't wait for rows that are out of sight. */
function useHasOpened(): boolean {
  const [hasOpened, setOpened] = useState(false);
  useEffect(() => {
    const timer = setTimeout(setOpened, OPENING_MS, true);
    return () => clearTimeout(timer);
  }, []);
  return hasOpened;
}

/** Until it is measured a row is transparent: `visibility` is inherited, and styles all of it twice. */
function RowPlace({ ref, style: { visibility, ...place }, children }: CustomItemComponentProps) {
  return (
    <div ref={ref} className={styles.place} style={{ ...place, opacity: visibility && 0 }}>
      {children}
    </div>
  );
}

function Arrival({ message }: { message: MessageRecord }) {
  const { name } = useAuthor(message);
  return name && <span>{translateText("NEW_MESSAGE_IN_CHAT_FROM", name)}</span>;
}

/** The list itself is silent for a screen reader, since rows come and go as it scrolls. */
function ArrivalAnnouncer() {
  const newest = useChat((state) => state.newest);
  const [idAtOpening] = useState(newest?.id ?? 0);
  return (
    <div aria-live="polite" className="unseen">
      {newest && !newest.isMine && newest.id > idAtOpening && (
        <Arrival key={newest.id} message={newest} />
      )}
    </div>
  );
}

/** The children show while the chat is empty. */
export function ChatList({ children }: { children?: ReactNode }) {
  const messages = useChat((state) => state.messages);
  const isGroup = useChat(isInGroup);
  const isCovered = useChat((state) => state.covers > 0);
  const showsSaved = useChat((state) => state.isNoteToSelf && !state.hasNewer);
  const name = useChat(peerName);
  const rows = useMemo(() => rowsOf(messages, isGroup), [messages, isGroup]);
  const isEmpty = rows.length === 0;
  // The same elements in every frame of a scroll, so that rows which stay are skipped.
  const drawn = useMemo(
    () => rows.map((row) => <MessageRow key={row.message.id} {...row} />),
    [rows],
  );
  const isOpen = useHasOpened();
  const { isAway, screenHeight, content, forScroller, forList } = useListScroll(rows);

  return (
    <div className={styles.list} inert={isCovered}>
      <div
        {...forScroller}
        role="log"
        aria-live="off"
        aria-label={translateText("CHAT_MESSAGES_WITH", name)}
        // biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard scrolls what has the focus
        tabIndex={0}
        className={styles.scroller}
        data-testid="chatList"
      >
        <div className={styles.space}>{isEmpty && children}</div>
        <div ref={content} className={styles.rows}>
          <Virtualizer
            {...forList}
            item={RowPlace}
            itemSize={USUAL_ROW_HEIGHT}
            bufferSize={isOpen ? SCREENS_AHEAD * screenHeight : 0}
          >
            {drawn}
          </Virtualizer>
          {showsSaved && rows.length > 0 && (
            <p className={styles.saved}>{translateText("SAVED")}</p>
          )}
        </div>
      </div>
      <ScrollToBottomButton isShown={isAway} />
      <ArrivalAnnouncer />
    </div>
  );
}
