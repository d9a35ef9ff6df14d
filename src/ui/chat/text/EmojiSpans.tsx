import { Fragment } from "react";
import { keepNumbers, RUNS_LEFT } from "@/core/helpers/text";
import type { Mentions } from "@/services/texts/mentions";
import { Words } from "@/ui/kit/Words";
import { Highlights } from "./Highlights";
import { areFull, emojiSpans, searchSpans } from "./spans";
import styles from "./text.module.css";

interface EmojiProps {
  /** A CSS length. Without it emoji stand a little larger than the words. */
  emojiFontSize?: string;
}

export function CustomTextMessageTag({
  textContent,
  emojiFontSize,
}: EmojiProps & { textContent: string }) {
  return emojiSpans(textContent).map(({ text, at, isMatch }) =>
    isMatch ? (
      <span key={at} className={styles.emoji} style={{ fontSize: emojiFontSize }}>
        {text}
      </span>
    ) : (
      <Words key={at} text={text} />
    ),
  );
}

interface MentionProps extends EmojiProps, Mentions {
  /** Without it the names are no buttons, as inside a quote. */
  onMentionedUserPress?: (index: number) => void;
  /** Its matches are highlighted. */
  searchText?: string | undefined;
}

export function CustomTextMessageForMentionUsers(props: MentionProps) {
  const { contentWithoutNames, userNames, onMentionedUserPress, emojiFontSize, searchText } = props;
  const words = contentWithoutNames.join("");
  // Every piece may have as many matches as a whole text.
  const isPlain = areFull(searchText ? searchSpans(words, searchText) : emojiSpans(words));
  const isPulled = [...contentWithoutNames, ...userNames].some((piece) => RUNS_LEFT.test(piece));
  const draw = (written: string) => {
    const piece = keepNumbers(written, isPulled);
    if (isPlain) return <Words text={piece} />;
    return searchText ? (
      <Highlights text={piece} searchText={searchText} />
    ) : (
      <CustomTextMessageTag textContent={piece} emojiFontSize={emojiFontSize} />
    );
  };
  const nameAt = (index: number, name: string) => {
    const shown = searchText ? <Highlights text={name} searchText={searchText} /> : name;
    return onMentionedUserPress ? (
      <button type="button" className={styles.mention} onClick={() => onMentionedUserPress(index)}>
        {shown}
      </button>
    ) : (
      <span className={styles.mention}>{shown}</span>
    );
  };

  return contentWithoutNames.map((piece, index) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: a piece is known by its place in the text
    <Fragment key={index}>
      {draw(piece)}
      {userNames[index] && nameAt(index, userNames[index])}
    </Fragment>
  ));
}
