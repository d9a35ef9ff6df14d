/*
 * Draws what is left of a message erased for everyone: a bubble with a line saying who erased it,
 * worded from the reader's point of view. A disappearing message keeps its mark beside the text,
 * and a cross removes the marker itself from this phone.
 */
import { translateText } from "@/core/texts";
import { classNames } from "@/ui/kit/classNames";
import { Icon } from "@/ui/kit/icons/Icon";
import styles from "../bubbles/bubbles.module.css";
import { isDisappearing } from "../bubbles/disappearing/expiry";
import { BubbleFrame } from "../bubbles/frame/BubbleFrame";
import type { BubbleProps } from "../bubbles/frame/bubbleProps";
import { EraseMessageCross } from "./Notice";
import { deletedText } from "./noticeTexts";
import { useViewer } from "./useViewer";

export function DeletedMessageComponent(props: BubbleProps) {
  const { message } = props;
  // Supplies the reader's number, which deletedText compares with deletedBy, and the name it may
  // have to mention.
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
