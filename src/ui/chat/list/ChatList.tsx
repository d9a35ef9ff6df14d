import { type ReactNode, useMemo, useState } from "react";
import { type CustomItemComponentProps, Virtualizer } from "virtua";
import { translateText } from "@/core/texts";
import type { MessageRecord } from "@/wire/records/message";
import { useAuthor } from "../bubbles/people/author";
import { useChat } from "../session/context";
import { isInGroup, peerName } from "../session/peer";
import styles from "./list.module.css";
import { MessageRow } from "./MessageRow";
import { hasMovedAtStart, type Row, rowsOf } from "./rows";
import { ScrollToBottomButton } from "./ScrollToBottomButton";
import { useListScroll } from "./useListScroll";
import { useScrollEffects } from "./useScrollEffects";

const USUAL_ROW_HEIGHT = 56;
/** Pixels of rows that are mounted beyond the edge towards which the list moves. */
const DRAWN_AHEAD = 400;

function useShift(rows: readonly Row[]): boolean {
  const [last, setLast] = useState({ rows, shift: false });
  if (last.rows === rows) return last.shift;
  const shift = hasMovedAtStart(last.rows, rows);
  setLast({ rows, shift });
  return shift;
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
  const isEmpty = messages.length === 0;
  const name = useChat(peerName);
  const rows = useMemo(() => rowsOf(messages, isGroup), [messages, isGroup]);
  const shift = useShift(rows);
  const { scroller, content, list, isAway, onScroll, onScrollEnd } = useListScroll(rows);

  return (
    <div className={styles.list} inert={isCovered}>
      <div
        {...useScrollEffects()}
        ref={scroller}
        role="log"
        aria-live="off"
        aria-label={translateText("CHAT_MESSAGES_WITH", name)}
        // biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard scrolls what has the focus
        tabIndex={0}
        className={styles.scroller}
        data-testid="chatList"
        onScroll={onScroll}
      >
        <div className={styles.space}>{isEmpty && children}</div>
        <div ref={content} className={styles.rows}>
          <Virtualizer
            ref={list}
            scrollRef={scroller}
            data={rows}
            item={RowPlace}
            shift={shift}
            onScrollEnd={onScrollEnd}
            itemSize={USUAL_ROW_HEIGHT}
            bufferSize={DRAWN_AHEAD}
          >
            {(row) => <MessageRow key={row.message.id} {...row} />}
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
