import type { PointerEvent } from "react";
import { classNames } from "@/ui/kit/classNames";
import { FoldedWords } from "@/ui/kit/FoldedWords";
import { marksFocus } from "@/ui/kit/gestures/marksFocus";
import styles from "./viewer.module.css";

/** Else the finger that scrolls a long caption would pull the viewer down. */
function keepScroll(event: PointerEvent): void {
  const { scrollHeight, clientHeight } = event.currentTarget;
  if (scrollHeight > clientHeight) event.stopPropagation();
}

interface CaptionProps {
  text: string;
  isCurrent?: boolean;
  isOverControls?: boolean;
}

/** What was written under the picture. It goes with the viewer's controls. */
export function ShownCaption({ text, isCurrent = true, isOverControls }: CaptionProps) {
  if (!text) return null;
  return (
    <div
      {...marksFocus}
      inert={!isCurrent}
      data-testid="viewerCaption"
      className={classNames(styles.chrome, styles.caption, isOverControls && styles.raised)}
      onPointerMove={keepScroll}
    >
      <FoldedWords key={text} text={text} />
    </div>
  );
}
