import type { ReactNode } from "react";
import { Icon } from "@/ui/kit/icons/Icon";
import styles from "../bubbles.module.css";
import { BubbleMeta } from "../marks/BubbleMeta";
import { BubbleFrame } from "./BubbleFrame";
import type { BubbleProps } from "./bubbleProps";

interface CardBubbleProps {
  /** What every bubble is given. */
  bubble: BubbleProps;
  avatar: ReactNode;
  /** The name of the person or thing, and a line under it. */
  words: ReactNode;
  disabled: boolean;
  onOpen(): void;
  /** Stands under the card. */
  children?: ReactNode;
}

/** Somebody or something that a tap opens. */
export function CardBubble({ bubble, avatar, words, ...card }: CardBubbleProps) {
  return (
    <BubbleFrame {...bubble} look="card">
      <button
        type="button"
        disabled={card.disabled}
        className={styles.contact}
        onClick={card.onOpen}
      >
        {avatar}
        <span className="grow">{words}</span>
        <Icon name="caret-right" size={14} />
      </button>
      <div className={styles.cardMeta}>
        <BubbleMeta message={bubble.message} />
      </div>
      {card.children}
    </BubbleFrame>
  );
}
