import { wordsOf } from "@/core/helpers/content";
import { isSpecialNumber } from "@/core/helpers/people";
import { classNames } from "@/ui/kit/classNames";
import { CopyUrlButton } from "../actions/CopyUrlButton";
import { MediaMessageAction } from "../actions/MediaMessageAction";
import type { BubbleProps } from "../list/bubbleProps";
import { useChat } from "../session/context";
import { emojiSizeOf, hasStackedAccents } from "../text/spans";
import { TextInnerComponent } from "../text/TextInnerComponent";
import styles from "./bubbles.module.css";
import { BubbleFrame } from "./frame/BubbleFrame";
import { BubbleMeta } from "./marks/BubbleMeta";

export function TextMessage(props: BubbleProps) {
  const { message } = props;
  const searchText = useChat(({ search }) => search.text);
  const text = wordsOf(message);
  const isOfficial = isSpecialNumber(message.user);
  const isEmoji = emojiSizeOf(text) !== undefined;

  return (
    <BubbleFrame {...props} look={isEmoji ? "bare" : undefined} isReadable>
      <div
        dir="auto"
        className={classNames(styles.words, hasStackedAccents(text) && styles.stacked)}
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
