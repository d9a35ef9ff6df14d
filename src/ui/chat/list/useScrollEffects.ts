import { type KeyboardEvent, type TouchEvent, useRef } from "react";
import { EListners } from "@/core/channels";
import { emitLocalEvent } from "@/core/events";
import { globalState } from "@/core/globalState";
import { dismissKeyboard } from "@/ui/shell/keyboard";
import { useChatSession } from "../session/context";

const DRAG_THAT_CLOSES_KEYBOARD = 120;

function closeMessageMenu(): void {
  if (globalState.copyOptionsVisibleInChat) {
    emitLocalEvent(EListners.copyTextMessageToolTip, { isShow: false });
  }
}

/** Follows the hand, not the scroll position: a message that arrives closes nothing. */
export function useScrollEffects() {
  const session = useChatSession();
  const drag = useRef({ y: 0, travelled: 0 });
  return {
    /** The browser goes to the end of what is loaded, which may not be the chat's. */
    onKeyDown(event: KeyboardEvent): void {
      if (event.target instanceof HTMLInputElement) return;
      const { hasOlder, hasNewer } = session.get();
      const isToEnd = event.key === "End" && hasNewer;
      if (!isToEnd && !(event.key === "Home" && hasOlder)) return;
      event.preventDefault();
      void (isToEnd ? session.jumpToNewest() : session.jumpToOldest());
    },
    onWheel: closeMessageMenu,
    onTouchStart({ touches }: TouchEvent): void {
      drag.current = { y: touches[0]?.clientY ?? 0, travelled: 0 };
    },
    onTouchMove({ touches }: TouchEvent): void {
      const y = touches[0]?.clientY ?? 0;
      drag.current = { y, travelled: drag.current.travelled + Math.abs(y - drag.current.y) };
      if (drag.current.travelled > DRAG_THAT_CLOSES_KEYBOARD) dismissKeyboard();
    },
  };
}
