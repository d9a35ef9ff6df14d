import { useLayoutEffect, useRef, useState } from "react";
import { translateText } from "@/core/texts";
import { TextButton } from "./buttons/TextButton";
import { classNames } from "./classNames";
import styles from "./FoldedWords.module.css";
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
  return (
    <div className={classNames(styles.folded, className)}>
      <p ref={shown} dir="auto" className={classNames("selectable", !isOpen && styles.short)}>
        <Words text={text} />
      </p>
      {isLong && (
        <TextButton aria-expanded={isOpen} onClick={() => setOpen(!isOpen)}>
          {translateText(isOpen ? "SHOW_LESS" : "GROUP_READ_MORE")}
        </TextButton>
      )}
    </div>
  );
}
