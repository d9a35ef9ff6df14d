/*
 * Draws one row of the chat list: a date banner where a day opens, the sender's name where it is
 * asked for, and the bubble or notice that the table has for the message. The row also listens to
 * the chat's state by the message's `created`: a scroll request for that value makes it flash and
 * may bring the focus to it, and the latest clearable notice gets a button that clears them. What
 * the bubble doesn't need is taken off the props before they are handed on.
 */
import { memo, useEffect, useRef } from "react";
import { alertFailure } from "@/api/tellFailure";
import { translateText } from "@/core/texts";
import { clearConversationClutterMessages } from "@/messaging/chats/callHistory";
import { classNames } from "@/ui/kit/classNames";
import { Icon } from "@/ui/kit/icons/Icon";
import { EMsgTypes } from "@/wire/enums";
import { useChat, useChatSession } from "../session/context";
import { bubbleKindOf } from "./bubbleTable";
import { CallTimeReveal } from "./CallTimeReveal";
import styles from "./list.module.css";
import { ChatTimeBanner, UserNameForGroupMessage } from "./ornaments";
import type { Row } from "./rows";

const FLASH_MS = 1400;
/**
 * Given twice among three keyframes, the colour stands still for the first 700 ms and fades over
 * the other 700.
 */
const FLASH = { backgroundColor: "color-mix(in srgb, var(--accent) 30%, transparent)" };

/** A row that scrolls out and in again doesn't flash a second time. */
const flashed = new WeakSet<object>();

/**
 * After a jump from a quote, which may be gone by now, the focus goes along. After a search it
 * stays.
 */
function bringFocusTo(row: HTMLElement | null): void {
  // With nothing focused, `activeElement` is the body. Focus in a field outside the log, such as a
  // search box, ends the function here.
  const focused = document.activeElement;
  if (focused !== document.body && !focused?.closest("[role=log]")) return;
  // Without `preventScroll` the browser might move the list away from where the jump has put it.
  row?.querySelector<HTMLElement>("[role=group]")?.focus({ preventScroll: true });
}

function useFlash(created: string) {
  const element = useRef<HTMLDivElement>(null);
  // For rows that aren't the target this yields null before and after a request, so a jump redraws
  // none of them on this account.
  const request = useChat(({ scrollRequest: to }) => (to?.created === created ? to : null));
  useEffect(() => {
    if (!request || flashed.has(request)) return;
    // Remembered by the request object, not by the message: a later request for the same message
    // flashes again if it is a new object.
    flashed.add(request);
    element.current?.animate([FLASH, FLASH, { backgroundColor: "transparent" }], FLASH_MS);
    requestAnimationFrame(() => bringFocusTo(element.current));
  }, [request]);
  return element;
}

function ClearNoticesButton({ created }: { created: string }) {
  const session = useChatSession();
  const isOffered = useChat((state) => state.lastLogCreated === created && !state.selection);
  if (!isOffered) return null;

  async function clear(): Promise<void> {
    try {
      await clearConversationClutterMessages(session.get().chatId, false);
    } catch (error) {
      alertFailure("Clearing a chat's notices", error, translateText("SOMETHING_WENT_WRONG"));
    }
    // Runs after a failure too, so that the list shows what is really stored by then.
    await session.reload();
  }

  return (
    <button type="button" className={styles.clear} onClick={clear}>
      <Icon name="Delete-01" size={14} />
      {translateText("CLEAR_NOTIFICATION_MESSAGES")}
    </button>
  );
}

interface MessageRowProps extends Row {
  /**
   * The list's present day. With another one, all that the row says of days and times is drawn
   * anew.
   */
  day: string;
}

export const MessageRow = memo(function MessageRow(row: MessageRowProps) {
  // `day` is taken out only to keep it from the bubble. Its work is done by then: a changed value
  // has made `memo` draw the row again.
  const { gap, opensDay, showsSender, day: _, ...forBubble } = row;
  const { message } = row;
  // Without a kind the row still renders its outer element, and the banner if it opens a day.
  const kind = bubbleKindOf(message);
  const element = useFlash(message.created);
  const bubble = kind && <kind.Bubble {...forBubble} />;
  const isCall = message.type === EMsgTypes.acceptedCall;

  return (
    <div
      className={classNames(styles.place, opensDay && styles.dated)}
      data-testid="messageRow"
      data-created={message.created}
      // Nothing can be done to a message that isn't stored yet.
      inert={message.id === 0}
    >
      {opensDay && <ChatTimeBanner time={message.time} />}
      {kind && (
        <div style={{ paddingTop: kind.isFlush ? 0 : gap }}>
          {showsSender && <UserNameForGroupMessage message={message} />}
          <div ref={element} className={classNames(styles.row, kind.isCentred && styles.centred)}>
            {isCall ? <CallTimeReveal time={message.time}>{bubble}</CallTimeReveal> : bubble}
            {kind.isClearable && <ClearNoticesButton created={message.created} />}
          </div>
        </div>
      )}
    </div>
  );
});
