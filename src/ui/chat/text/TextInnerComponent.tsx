/*
 * Draws the words of a message and picks the one way of drawing that fits: mentions, links, search
 * matches or plain words. The span around them carries the enlarged size of emoji, the animation
 * and the limit of lines. A quote uses the same code with everything pressable or enlarged
 * switched off.
 */
import { checkFeatureAccess } from "@/core/corvel/featureAccess";
import { inBackground } from "@/core/debugLog";
import { isSpecialNumber } from "@/core/helpers/people";
import { openProfile } from "@/services/contacts/openProfile";
import { isEmojiAnimated } from "@/services/texts/emoji";
import { mentionedNumbers } from "@/services/texts/mentions";
import { classNames } from "@/ui/kit/classNames";
import { Words } from "@/ui/kit/Words";
import { isOneToOne } from "@/wire/chatId";
import type { MessageRecord } from "@/wire/records/message";
import { CustomTextMessageForMentionUsers } from "./EmojiSpans";
import { Highlights } from "./Highlights";
import { emojiSizeOf, linkSpans } from "./spans";
import styles from "./text.module.css";
import { useMentions } from "./useMentions";

/**
 * `content` is what gets drawn unless the message has mentions; then the pieces come from
 * `message` itself.
 */
interface TextProps {
  message: MessageRecord;
  /** The words to draw. */
  content: string;
  /** Its matches are highlighted. */
  searchText?: string;
  maxNoOfLines?: number;
  /** Inside a quote, which is a button itself: nothing in the text can be pressed or is enlarged. */
  isRepliedMsg?: boolean;
}

/**
 * The matched text is also the address, so `linkSpans` alone decides what can become a link.
 */
function withLinks(content: string) {
  return linkSpans(content).map(({ text, at, isMatch }) =>
    isMatch ? (
      <a key={at} href={text} target="_blank" rel="noopener noreferrer" draggable={false}>
        {text}
      </a>
    ) : (
      text
    ),
  );
}

/** `index` counts the mentions in the text, where somebody may stand twice. */
function openMentioned({ content }: MessageRecord, index: number): void {
  const userNumber = mentionedNumbers(content)[index];
  // An index for which there is no number opens nothing.
  if (userNumber) inBackground("Opening a mention", openProfile(userNumber));
}

/** The text of a message, in the colour and size of its surroundings. */
export function TextInnerComponent(props: TextProps) {
  const { message, content, searchText, maxNoOfLines, isRepliedMsg } = props;
  const mentions = useMentions(message);
  // Has to stay below `useMentions`, since a hook must run on each render. Only outside one-to-one
  // chats does a message that couldn't be decrypted draw nothing; in a one-to-one chat `content`
  // is still shown.
  if (message.isDecryptionFailed && !isOneToOne(message.conversationId)) return null;

  // Without a size a quote can't be animated either, because `isAnimated` asks for "single".
  const size = isRepliedMsg ? undefined : emojiSizeOf(content);
  const isAnimated =
    size === "single" && isEmojiAnimated(content) && checkFeatureAccess("EmojiAnimated");

  // The order matters: mentions go before links, and links before search matches. A text with
  // mentions therefore gets no links, though its search matches are still marked.
  function words() {
    if (mentions) {
      return (
        <CustomTextMessageForMentionUsers
          {...mentions}
          emojiFontSize="1em"
          searchText={searchText}
          onMentionedUserPress={isRepliedMsg ? undefined : (at) => openMentioned(message, at)}
        />
      );
    }
    // A link inside a quote would be something pressable within a button. Texts from special
    // numbers get their links but no highlighting, even during a search.
    if (!isRepliedMsg && isSpecialNumber(message.user)) return withLinks(content);
    return searchText ? (
      <Highlights text={content} searchText={searchText} />
    ) : (
      <Words text={content} />
    );
  }

  return (
    <span
      className={classNames(
        styles.text,
        !isRepliedMsg && "selectable",
        size && styles[size],
        isAnimated && styles.animated,
        maxNoOfLines !== undefined && styles.limited,
      )}
      style={{ "--lines": maxNoOfLines }}
    >
      {words()}
    </span>
  );
}
