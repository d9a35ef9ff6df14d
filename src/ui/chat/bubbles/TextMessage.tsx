/*
 * Draws a text message: its words with the search text passed along, a translation if there is
 * one, a copy button for a link, and the time and marks. Two facts about the message shape the
 * rest, namely whether its author is an official account and whether the text counts as large
 * emoji.
 */
import { wordsOf } from "@/core/helpers/content";
import { isSpecialNumber } from "@/core/helpers/people";
import { classNames } from "@/ui/kit/classNames";
import { useChat } from "../session/context";
import { emojiSizeOf, hasStackedAccents } from "../text/spans";
import { TextInnerComponent } from "../text/TextInnerComponent";
import styles from "./bubbles.module.css";
import { CopyUrlButton } from "./CopyUrlButton";
import { BubbleFrame } from "./frame/BubbleFrame";
import type { BubbleProps } from "./frame/bubbleProps";
import { MediaMessageAction } from "./MediaMessageAction";
import { BubbleMeta } from "./marks/BubbleMeta";

export function TextMessage(props: BubbleProps) {
  const { message } = props;
  const searchText = useChat(({ search }) => search.text);
  const text = wordsOf(message);
  // Drops the warning beside a copied link and is the gate for the action button, which any other
  // author's content must not be able to bring up.
  const isOfficial = isSpecialNumber(message.user);
  // Undefined means ordinary text. Otherwise the bubble loses its ground, and the time and marks
  // are given a background of their own.
  const isEmoji = emojiSizeOf(text) !== undefined;

  return (
    <BubbleFrame {...props} look={isEmoji ? "bare" : undefined}>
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
