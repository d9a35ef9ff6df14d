import { type KeyboardEvent, type TouchEvent, useRef, type WheelEvent } from "react";
import { EListners } from "@/core/channels";
import { emitLocalEvent } from "@/core/events";
import { globalState } from "@/core/globalState";
import { dismissKeyboard } from "@/ui/shell/keyboard";

const DRAG_THAT_CLOSES_KEYBOARD = 120;
const KEYS_BACK = ["ArrowUp", "PageUp", "Home"];
const KEYS_BACK_WITH_SHIFT = [" ", "Tab"];

function closeMessageMenu(): void {
  if (globalState.copyOptionsVisibleInChat) {
    emitLocalEvent(EListners.copyTextMessageToolTip, { isShow: false });
  }
}

/**
 * Follows the hand, not the scroll position: a message that arrives closes nothing.
 * `onPullBack` hears of every move towards older messages, before the list has made it.
 */
export function useScrollEffects(onPullBack: () => void) {
  const drag = useRef({ y: 0, travelled: 0 });
  return {
    onWheel({ deltaY }: WheelEvent): void {
      closeMessageMenu();
      if (deltaY < 0) onPullBack();
    },
    onKeyDown({ key, shiftKey }: KeyboardEvent): void {
      if (KEYS_BACK.includes(key) || (shiftKey && KEYS_BACK_WITH_SHIFT.includes(key))) onPullBack();
    },
    onTouchStart({ touches }: TouchEvent): void {
      drag.current = { y: touches[0]?.clientY ?? 0, travelled: 0 };
    },
    onTouchMove({ touches }: TouchEvent): void {
      const y = touches[0]?.clientY ?? 0;
      if (y > drag.current.y) onPullBack();
      drag.current = { y, travelled: drag.current.travelled + Math.abs(y - drag.current.y) };
      if (drag.current.travelled > DRAG_THAT_CLOSES_KEYBOARD) dismissKeyboard();
    },
  };
}
