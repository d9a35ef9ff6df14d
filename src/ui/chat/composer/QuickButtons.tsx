/*
 * Draws the strip of shortcuts beside the text field: stickers, timer, video note and voice note.
 * Which of them appear depends on the features switched on and on whether the chat is a note to
 * self. A press runs the entry of the same name in ATTACHMENT_ACTIONS with the current session.
 */
import { memo, useReducer } from "react";
import { EListners } from "@/core/channels";
import { translateText } from "@/core/texts";
import { IconButton } from "@/ui/kit/buttons/IconButton";
import { classNames } from "@/ui/kit/classNames";
import { isSecondTap, notePress } from "@/ui/kit/gestures/doubleTap";
import { useLocalEvent } from "@/ui/kit/useLocalEvent";
import { keepField } from "@/ui/shell/keyboard";
import { useChat, useChatSession } from "../session/context";
import styles from "../text/composer.module.css";
import { ATTACHMENT_ACTIONS, isSwitchedOn } from "./attachmentActions";

/**
 * The order here is the order on screen. `as const` keeps each method a literal type, without
 * which it couldn't index ATTACHMENT_ACTIONS. Buttons with needsOthers are left out of a note to
 * self.
 */
const BUTTONS = [
  { method: "openStickers", label: "STICKERS_OPTION", icon: "ChatStickersMsg", needsOthers: true },
  { method: "fadeMode", label: "FADE_MODE", icon: "timer", needsOthers: true },
  { method: "videoNote", label: "VIDEO_NOTE", icon: "ChatVideoMsg", needsOthers: false },
  { method: "voiceNote", label: "VOICE_NOTE", icon: "ChatAudioMsg", needsOthers: false },
] as const;

/** Who chooses a sticker or a timer while writing goes on writing. */
const KEEPING_FIELD: ReadonlySet<string> = new Set(["openStickers", "fadeMode"]);

interface QuickButtonsProps {
  isGroup: boolean;
  isCollapsed: boolean;
}

/**
 * Both props are booleans, so memo spares the strip a drawing for each key press that leaves them
 * as they were.
 */
export const QuickButtons = memo(({ isGroup, isCollapsed }: QuickButtonsProps) => {
  const session = useChatSession();
  const isNoteToSelf = useChat((state) => state.isNoteToSelf);
  const isFading = useChat(({ bubbleDuration }) => bubbleDuration > 0);
  // isSwitchedOn is read during drawing and isn't subscribed to, so the event has to force a new
  // drawing. The count itself is not used.
  const [, redraw] = useReducer((count: number) => count + 1, 0);
  useLocalEvent(EListners.groupTimerAccessChanged, redraw);

  const buttons = BUTTONS.filter(
    ({ method, needsOthers }) => isSwitchedOn(method, isGroup) && !(needsOthers && isNoteToSelf),
  );
  // The collapsed strip stays mounted; `inert` keeps its buttons from being pressed or focused
  // meanwhile.
  return (
    <div className={styles.strip} inert={isCollapsed}>
      {buttons.map(({ method, label, icon }) => {
        const isLit = method === "fadeMode" && isFading;
        return (
          <IconButton
            key={method}
            name={isLit ? "ChatDisappearMsg" : icon}
            label={translateText(label)}
            aria-pressed={method === "fadeMode" ? isFading : undefined}
            className={classNames(
              styles.quick,
              isLit && styles.lit,
              method === "voiceNote" && styles.filled,
            )}
            onMouseDown={KEEPING_FIELD.has(method) ? keepField : undefined}
            onClick={(event) => {
              // Only the voice note checks for a second tap, so that a double tap doesn't ask for
              // a recording twice.
              if (method === "voiceNote") {
                if (isSecondTap(event)) return;
                notePress(event);
              }
              ATTACHMENT_ACTIONS[method](session);
            }}
          />
        );
      })}
    </div>
  );
});
