/*
 * Shows that a chat's lock was switched on or off, in the words of lockText. For the offline lock
 * alone it adds a button that hands the partner to openOfflineLock.
 */
import { openOfflineLock } from "@/contacts/openOfflineLock";
import { translateText } from "@/core/texts";
import { EMsgTypes } from "@/wire/enums";
import type { BubbleProps } from "../bubbles/frame/bubbleProps";
import { useChat } from "../session/context";
import { partnerOf } from "../session/peer";
import { EraseMessageCross, Notice } from "./Notice";
import styles from "./notices.module.css";
import { lockText } from "./noticeTexts";
import { useViewer } from "./useViewer";

/** The offline lock, or the lock upon a screenshot, was switched on or off. */
export function OfflineLockMessage({ message }: BubbleProps) {
  const partner = useChat(partnerOf);
  const text = lockText(message, useViewer(message));
  // The text is empty when the content holds no readable record. This return must stay below the
  // hooks, which React needs in the same order on each render.
  if (!text) return null;
  return (
    <Notice end={<EraseMessageCross message={message} />}>
      {text}
      {partner && message.type === EMsgTypes.offlineLock && (
        <>
          {". "}
          <button type="button" className={styles.link} onClick={() => openOfflineLock(partner)}>
            {translateText("LEARN_MORE")}
          </button>
        </>
      )}
    </Notice>
  );
}
