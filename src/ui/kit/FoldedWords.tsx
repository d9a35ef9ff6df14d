import { type MouseEvent, useLayoutEffect, useRef, useState } from "react";
import { translateText } from "@/core/texts";
import { TextButton } from "./buttons/TextButton";
import { classNames } from "./classNames";
import styles from "./FoldedWords.module.css";
import { isOnSelection } from "./gestures/useLongPress";
import { catchSecondTap } from "./layers/secondTap";
import { Words } from "./Words";
import { watchSize } from "./watchSize";

/** The first lines of somebody's text, as many as the class says in `--lines`, and the rest on demand. */
export function FoldedWords({ text, className }: { text: string; className?: string }) {
  const [isOpen, setOpen] = useState(false);
  const [isLong, setLong] = useState(false);
  const shown = useRef<HTMLParagraphElement>(null);
  useLayoutEffect(() => {
    const words = shown.current;
    // An open text shows all its lines, so its height doesn't tell whether it is long.
    if (!words || isOpen) return;
    return watchSize([words], () => setLong(words.scrollHeight > words.clientHeight));
  }, [isOpen]);

  function turn(): void {
    // The words move, and something else may lie under the finger.
    catchSecondTap();
    setOpen(!isOpen);
  }

  function unfold(event: MouseEvent): void {
    // What lies around gets every other tap, and the click that ends selecting words with a mouse.
    if (!isLong || isOpen || isOnSelection({ target: event.currentTarget })) return;
    event.stopPropagation();
    turn();
  }

  return (
    <div className={classNames(styles.folded, className)}>
      {/* biome-ignore lint/a11y: the button below does the same */}
      <p
        ref={shown}
        dir="auto"
        className={classNames("selectable", !isOpen && styles.short)}
        onClick={unfold}
      >
        <Words text={text} />
      </p>
      {isLong && (
        <TextButton aria-expanded={isOpen} onClick={turn}>
          {translateText(isOpen ? "SHOW_LESS" : "GROUP_READ_MORE")}
        </TextButton>
      )}
    </div>
  );
}
