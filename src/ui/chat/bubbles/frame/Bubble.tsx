import type { ComponentProps } from "react";
import { useStore } from "@/core/createStore";
import { isSpecialNumber } from "@/core/helpers/people";
import { bubbleTheme } from "@/services/chat/looks";
import { classNames } from "@/ui/kit/classNames";
import { EMsgTypes } from "@/wire/enums";
import type { BubbleProps } from "../../list/bubbleProps";
import styles from "./Bubble.module.css";
import { bubbleColors } from "./bubbleColors";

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

function MessageBoxArrow() {
  return (
    <svg aria-hidden className={styles.tail}>
      <path d="M0 28 Q10 33, 28 31 Q14 35, 10 17 Q5 15, 0 20" />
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
      {showArrow && look !== "bare" && <MessageBoxArrow />}
      {children}
    </div>
  );
}
