/*
 * Draws what stays in the chat in place of an erased message: a single line of text, a mark if the
 * message was a disappearing one, and a cross that is given the same message. It sits in the
 * ordinary bubble frame, which receives the props unchanged.
 */
import { translateText } from "@/core/texts";
import { classNames } from "@/ui/kit/classNames";
import { Icon } from "@/ui/kit/icons/Icon";
import type { BubbleProps } from "../list/bubbleProps";
import { EraseMessageCross } from "../notices/Notice";
import { deletedText } from "../notices/noticeTexts";
import { useViewer } from "../notices/useViewer";
import styles from "./bubbles.module.css";
import { isDisappearing } from "./disappearing/expiry";
import { BubbleFrame } from "./frame/BubbleFrame";

export function DeletedMessageComponent(props: BubbleProps) {
  const { message } = props;
  // The wording depends on who is looking as well as on the message, so `deletedText` gets both.
  const viewer = useViewer(message);
  return (
    <BubbleFrame {...props}>
      <div
        data-testid="deletedMessageComponent_LinearGradient_1"
        className={classNames(styles.erased, message.isMine && styles.crossFirst)}
      >
        <i data-testid="deletedMessageComponent_Text_1" className="one-line">
          {deletedText(message, viewer)}
        </i>
        {isDisappearing(message) && (
          <Icon name="Disappearing-Message-01" label={translateText("DISAPPEARING_MESSAGE_MARK")} />
        )}
        <EraseMessageCross message={message} />
      </div>
    </BubbleFrame>
  );
}
