import { useEffect, useReducer, useState } from "react";
import { onChatChange } from "@/core/chats/chatChanges";
import { inBackground } from "@/core/debugLog";
import { getAccurateTime } from "@/core/time/clock";
import { onMessageLongPress } from "@/services/menus/messageActions";
import type { MessageRecord } from "@/wire/records/message";
import { useChat, useChatSession } from "../../session/context";
import { waitsToBeSeen } from "../disappearing/expiry";
import { openMediaViewer } from "../pictures/openMediaViewer";
import styles from "./quote.module.css";
import { isHeld, quotedAtOnce, readQuoted, readQuotedAgain, replyingToOf } from "./quotedMessages";
import { absenceOf, tapOn } from "./quoteRules";
import { RepliedMessageComponent } from "./RepliedMessageComponent";

/** Between two looks at a message that is far from its reply, however busy the chat is. */
const PAUSE_MS = 500;

function useQuoted(reply: MessageRecord): MessageRecord | null | undefined {
  const quoted = useChat(({ messages }) => quotedAtOnce(reply, messages));
  const [, redraw] = useReducer((count: number) => count + 1, 0);
  useEffect(() => {
    if (quoted === undefined) inBackground("Reading a quote", readQuoted(reply).then(redraw));
  }, [quoted, reply]);
  // The chat renews only the replies that it holds. For one further back, the quote is read again
  // here.
  const isFar = useChat(({ messages }) => !isHeld(reply, messages));
  useEffect(() => {
    if (!isFar || !replyingToOf(reply)) return;
    const renew = () => readQuotedAgain(reply).then(redraw);
    return onChatChange(reply.conversationId, renew, { parts: ["messages"], pauseMs: PAUSE_MS });
  }, [isFar, reply]);
  return quoted;
}

/** Only its own bubble starts the clock of a message that disappears. */
function opensPreview(quoted: MessageRecord): boolean {
  if (waitsToBeSeen(quoted) || absenceOf(quoted, getAccurateTime())) return false;
  return tapOn(quoted) === "preview";
}

/** The quote at the top of a reply. */
export function RepliedMessageParentComponent({ message }: { message: MessageRecord }) {
  const session = useChatSession();
  const quoted = useQuoted(message);
  // A quote that comes after the first drawing keeps to the one line that was left free for it.
  const [isLate] = useState(quoted === undefined);
  if (quoted === null) return null;

  function follow(): void {
    if (!quoted) return;
    if (opensPreview(quoted)) {
      onMessageLongPress(quoted, { isRepliedMsgPreview: true, onLongPress() {} });
      return;
    }
    if (tapOn(quoted) === "open") inBackground("Opening from a quote", openMediaViewer(quoted));
    else inBackground("Jumping to a quote", session.jumpTo(quoted.created));
  }

  return (
    <div className={styles.place}>
      <button
        type="button"
        data-testid="repliedMessgaeComponent_Pressable_1"
        className={styles.quote}
        onClick={follow}
      >
        {quoted && <RepliedMessageComponent message={quoted} lines={isLate ? 1 : undefined} />}
      </button>
    </div>
  );
}
