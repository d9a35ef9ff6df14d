import { translateText } from "@/core/texts";
import { EMsgTypes } from "@/wire/enums";
import type { BubbleProps } from "../list/bubbleProps";
import { openOfflineLock } from "../locks/openOfflineLock";
import { useChatSession } from "../session/context";
import { EraseMessageCross, Notice } from "./Notice";
import styles from "./notices.module.css";
import { lockText } from "./noticeTexts";
import { useViewer } from "./useViewer";

/** The offline lock, or the lock upon a screenshot, was switched on or off. */
export function OfflineLockMessage({ message }: BubbleProps) {
  const session = useChatSession();
  const text = lockText(message, useViewer());
  if (!text) return null;
  return (
    <Notice end={<EraseMessageCross message={message} />}>
      {text}
      {message.type === EMsgTypes.offlineLock && (
        <>
          {". "}
          <button
            type="button"
            className={styles.link}
            onClick={() => openOfflineLock(session.get().otherUser)}
          >
            {translateText("LEARN_MORE")}
          </button>
        </>
      )}
    </Notice>
  );
}
