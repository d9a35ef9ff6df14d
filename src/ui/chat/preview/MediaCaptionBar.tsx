/*
 * Draws the caption field of a preview and, if the caller gives a handler, the button for
 * disappearing messages. The text lives with the caller: each change goes up through onChangeText
 * and comes back as value, after which the field is fitted to its content. The send key calls
 * onSend instead of adding a line.
 */
import { useLayoutEffect, useRef } from "react";
import { translateText } from "@/core/texts";
import { IconButton } from "@/ui/kit/buttons/IconButton";
import { TextArea } from "@/ui/kit/fields/TextArea";
import { marksFocus } from "@/ui/kit/gestures/marksFocus";
import { isSendKey } from "../text/sendKey";
import { useStrayKeys } from "../text/useStrayKeys";
import styles from "./preview.module.css";

const LONGEST_CAPTION = 10_000;

interface CaptionBarProps {
  value: string;
  onChangeText(text: string): void;
  onSend(): void;
  /** Locks the field. */
  viewOnce: boolean;
  bubbleDuration: number;
  /** Without it there is no button. */
  onFadePress: ((button: HTMLElement) => void) | undefined;
}

export function MediaCaptionBar(props: CaptionBarProps) {
  const { value, viewOnce, bubbleDuration, onFadePress } = props;
  const field = useRef<HTMLTextAreaElement>(null);
  useStrayKeys(field);
  // A layout effect, so the new height is there before the browser paints and the field doesn't
  // flicker.
  useLayoutEffect(() => {
    if (!field.current) return;
    // Reset first: scrollHeight is never less than the present height, so without this the field
    // would grow but not shrink after a deletion.
    field.current.style.height = "";
    // An empty field keeps the height from its row and the stylesheet.
    if (value) field.current.style.height = `${field.current.scrollHeight}px`;
  }, [value]);

  // View once counts as fading even at a duration of 0. It also takes precedence for the icon, so
  // the timer icon shows only without it.
  const isFading = viewOnce || bubbleDuration > 0;
  const timerIcon = bubbleDuration > 0 ? "timer" : "Disappearing-Message-01";
  return (
    <div {...marksFocus} className={styles.captionBar}>
      <TextArea
        ref={field}
        rows={1}
        dir="auto"
        maxLength={LONGEST_CAPTION}
        aria-label={translateText("ADD_TEXT_1")}
        placeholder={translateText("ADD_TEXT_1")}
        disabled={viewOnce}
        value={value}
        onChange={(event) => props.onChangeText(event.target.value)}
        onKeyDown={(event) => {
          if (!isSendKey(event)) return;
          // Otherwise the key would also put a line break into the caption.
          event.preventDefault();
          props.onSend();
        }}
      />
      {onFadePress && (
        <IconButton
          name={viewOnce ? "ViewOnce" : timerIcon}
          size={22}
          label={translateText("DISAPPEARING_MESSAGE")}
          aria-haspopup="menu"
          aria-pressed={isFading}
          className={isFading ? styles.fading : "secondary"}
          onClick={(event) => onFadePress(event.currentTarget)}
        />
      )}
    </div>
  );
}
