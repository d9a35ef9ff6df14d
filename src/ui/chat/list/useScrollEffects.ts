import { type KeyboardEvent, type TouchEvent, useRef, useState } from "react";
import { EListners } from "@/core/channels";
import { emitLocalEvent } from "@/core/events";
import { globalState } from "@/core/globalState";
import { dismissKeyboard } from "@/ui/shell/keyboard";
import { useChatSession } from "../session/context";
import { createPageTurner } from "./pageTurner";

const DRAG_THAT_CLOSES_KEYBOARD = 120;

function closeMessageMenu(): void {
  if (globalState.copyOptionsVisibleInChat) {
    emitLocalEvent(EListners.copyTextMessageToolTip, { isShow: false });
  }
}

/** Follows the hand, not the scroll position: a message that arrives closes nothing. */
export function useScrollEffects() {
  const session = useChatSession();
  const [turnPage] = useState(createPageTurner);
  const drag = useRef({ y: 0, travelled: 0 });
  return {
    /** Left to itself, the browser stops at the end of what is loaded, or where something grows. */
    onKeyDown(event: KeyboardEvent): void {
      const { currentTarget: list, target } = event;
      const scroll = {
        Home: session.jumpToOldest,
        End: session.jumpToNewest,
        PageUp: () => turnPage(list, -1),
        PageDown: () => turnPage(list, 1),
      }[event.key];
      // A sheet that a bubble has opened tells us of its keys too.
      const isInList = target instanceof Node && list.contains(target);
      if (!scroll || !isInList || target instanceof HTMLInputElement) return;
      event.preventDefault();
      void scroll();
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
