import { isSpecialNumber } from "@/core/helpers/people";
import { classNames } from "@/ui/kit/classNames";
import { CopyUrlButton } from "../actions/CopyUrlButton";
import { MediaMessageAction } from "../actions/MediaMessageAction";
import type { BubbleProps } from "../list/bubbleProps";
import { useChat } from "../session/context";
import { emojiSizeOf } from "../text/spans";
import { TextInnerComponent } from "../text/TextInnerComponent";
import { textOf } from "../text/textOf";
import styles from "./bubbles.module.css";
import { BubbleFrame } from "./frame/BubbleFrame";
import { BubbleMeta } from "./marks/BubbleMeta";

/** Only what needs a clip has one: in every row it would cost each frame of a scroll. */
const STACKED_ACCENTS = /\p{M}{3}/u;

export function TextMessage(props: BubbleProps) {
  const { message } = props;
  const searchText = useChat(({ search }) => search.text);
  const text = textOf(message);
  const isOfficial = isSpecialNumber(message.user);
  const isEmoji = emojiSizeOf(text) !== undefined;

  return (
    <BubbleFrame {...props} look={isEmoji ? "bare" : undefined} isReadable>
      <div
        dir="auto"
        className={classNames(styles.words, STACKED_ACCENTS.test(text) && styles.stacked)}
      >
        <TextInnerComponent message={message} content={text} searchText={searchText} />
        {message.translatedText && <p className={styles.translation}>{message.translatedText}</p>}
        <CopyUrlButton messageText={text} isMarketingMessage={isOfficial} />
        {isOfficial && <MediaMessageAction message={message} />}
        <BubbleMeta message={message} isBackgroundApplied={isEmoji} />
      </div>
    </BubbleFrame>
  );
}
