import type { ComponentProps } from "react";
import { useStore } from "@/core/createStore";
import { isSpecialNumber } from "@/core/helpers/people";
import { bubbleTheme } from "@/services/chat/looks";
import { classNames } from "@/ui/kit/classNames";
import { EMsgTypes } from "@/wire/enums";
import styles from "./Bubble.module.css";
import { bubbleColors } from "./bubbleColors";
import type { BubbleProps } from "./bubbleProps";

/**
 * `bare` has no ground, for large emoji and stickers; `card` has a fixed width and no padding;
 * `picture` is a thin frame around what it holds.
 */
export type BubbleLook = "bare" | "card" | "picture";

interface ShapeProps extends BubbleProps, ComponentProps<"div"> {
  look?: BubbleLook | undefined;
  /** The bubble theme to draw in, if not the one in force. */
  theme?: string;
}

/**
 * The tails are drawn as they lie, since a turn or a clip in every row would cost each frame of a
 * scroll.
 */
const TAIL = "M20.7 27.1 Q13.4 31.6 1 32.4 L1 32.1 Q8.1 29.4 9.7 17 Q14.5 14.6 20 19.1Z";
const OWN_TAIL = "M-1.2 26.1 Q5.6 31.2 17.8 33.1 L17.9 32.9 Q11.1 29.5 10.5 17 Q5.9 14.2 0.2 18.3Z";

function MessageBoxArrow({ isOwn }: { isOwn: boolean }) {
  return (
    <svg aria-hidden className={styles.tail}>
      <path d={isOwn ? OWN_TAIL : TAIL} />
    </svg>
  );
}

/** The coloured shape alone. It needs no chat, and gives its content the `--ink` colours. */
export function Bubble(props: ShapeProps) {
  const { message, isFirstInRun, showArrow, look, theme, className, children, ...element } = props;
  const inForce = useStore(bubbleTheme);
  const isAnnouncement =
    (message.type === EMsgTypes.text || look === "picture") && isSpecialNumber(message.user);
  return (
    <div
      {...element}
      data-own={message.isMine || undefined}
      style={bubbleColors(message, theme ?? inForce)}
      className={classNames(
        styles.bubble,
        isAnnouncement && styles.official,
        !isFirstInRun && styles.follows,
        showArrow && styles.last,
        look && styles[look],
        className,
      )}
    >
      {showArrow && look !== "bare" && <MessageBoxArrow isOwn={message.isMine} />}
      {children}
    </div>
  );
}
