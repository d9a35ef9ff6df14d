/*
 * Draws two kinds of call notice in a chat, one from a call's full record and one from the
 * missed-call message of older apps. Both parse the message's content into a line and pass it to a
 * shared frame, which adds the icon, the time of a missed call and selection by long press. They
 * differ in what stands at the end: a cross that hides the call, or a button that calls back.
 */
import { type ReactNode, useId } from "react";
import { callContact } from "@/contacts/calling";
import { inBackground } from "@/core/debugLog";
import { translateText } from "@/core/texts";
import { clearConversationCallhistory, hideCallLogInChat } from "@/messaging/chats/callHistory";
import { TextButton } from "@/ui/kit/buttons/TextButton";
import { useLongPress } from "@/ui/kit/gestures/useLongPress";
import { Icon } from "@/ui/kit/icons/Icon";
import type { MessageRecord } from "@/wire/records/message";
import type { BubbleProps } from "../bubbles/frame/bubbleProps";
import { SelectMark, useIsSelecting } from "../bubbles/frame/SelectMark";
import { MessageTime } from "../bubbles/marks/BubbleMeta";
import { useChat, useChatSession } from "../session/context";
import { partnerOf } from "../session/peer";
import { type CallLine, callLineOf, missedCallLineOf } from "./callTexts";
import { EraseMessageCross, Notice } from "./Notice";
import styles from "./notices.module.css";

interface CallProps {
  message: MessageRecord;
  line: CallLine;
  /** After the text, outside selection mode. */
  end: ReactNode;
}

/** Unlike other notices, a call can be selected. */
function CallNotice({ message, line, end }: CallProps) {
  const session = useChatSession();
  const isSelecting = useIsSelecting();
  // No handler is passed while selecting, so this long press toggles the message only outside
  // selection mode.
  const press = useLongPress(isSelecting ? undefined : () => session.toggleSelected(message));
  // Ties the selection mark to the notice, whose text serves as its label.
  const id = useId();
  return (
    <div className={styles.call}>
      {isSelecting && <SelectMark message={message} labelId={id} />}
      <div {...press} id={id}>
        <Notice
          icon={line.isAudio ? "Call-01" : "Video-01"}
          tone={line.isMissed ? "missed" : undefined}
          end={!isSelecting && end}
        >
          {line.text}
          {line.isMissed && (
            <span className={styles.time}>
              {" - "}
              <MessageTime time={message.time} />
            </span>
          )}
        </Notice>
      </div>
    </div>
  );
}

/**
 * Takes the place of deleteInfoMessages, the cross's default, so that a call is hidden by its
 * creation time and chat.
 */
const hide = ({ created, conversationId }: MessageRecord) =>
  hideCallLogInChat(created, conversationId);

export function AcceptedCall({ message }: BubbleProps) {
  const line = callLineOf(message.content, message.isMessageFor);
  const cross = <EraseMessageCross message={message} erase={hide} />;
  // The line is null when the content holds no call data, and then nothing is drawn, the cross
  // included.
  return line && <CallNotice message={message} line={line} end={cross} />;
}

export function MissedCall({ message }: BubbleProps) {
  const partner = useChat(partnerOf);
  // Keeps the button for clearing calls under the latest entry, instead of repeating it below
  // older missed calls.
  const isNewest = useChat(({ lastLogCreated }) => lastLogCreated === message.created);
  const clear = () =>
    inBackground("Clearing calls", clearConversationCallhistory(message.conversationId, false));
  // Never null, unlike callLineOf: content that can't be read counts as a missed audio call.
  const line = missedCallLineOf(message.content);
  // Without a partner there is nobody to call, and the notice stands without its button.
  const callBack = partner && (
    <button
      type="button"
      aria-label={translateText("CALL_BACK")}
      className={styles.callBack}
      onClick={() => callContact(partner, line.isAudio)}
    />
  );
  return (
    <>
      <CallNotice message={message} line={line} end={callBack} />
      {isNewest && (
        <TextButton className={styles.clear} onClick={clear}>
          <Icon name="Delete-01" size={16} />
          {translateText("DELETE_CALL_LOGS_BUTTON")}
        </TextButton>
      )}
    </>
  );
}
