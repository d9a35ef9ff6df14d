/*
 * Turns a press on a bubble into one of three outcomes: nothing while messages are being selected,
 * the start of a selection, or the message menu. Pointer and keyboard both end in `open`, so they
 * follow the same rules.
 */
import type { KeyboardEvent, ReactNode } from "react";
import { onMessageLongPress } from "@/services/menus/messageActions";
import { useLongPress } from "@/ui/kit/gestures/useLongPress";
import type { MessageRecord } from "@/wire/records/message";
import { isErased, isUnreadable } from "../../message/states";
import { ChatContext, useChatSession } from "../../session/context";
import { deletemessage } from "../../session/erase";

/** Handlers that open a bubble's menu by a held press, a right click or Enter. */
export function useBubblePress(message: MessageRecord, drawCopy: () => ReactNode) {
  const session = useChatSession();

  function open(bubble: HTMLElement): void {
    if (session.get().selection) return;
    // Such a message gets no menu; the press selects it instead.
    if (isErased(message) || isUnreadable(message)) {
      session.toggleSelected(message);
      return;
    }
    const { x, y, width, height } = bubble.getBoundingClientRect();
    onMessageLongPress(message, {
      dimensions: { x, y, width, height },
      anchor: bubble,
      // The copy's parts read the chat through context, so the session goes along to wherever the
      // menu draws them.
      innerView: () => <ChatContext value={session}>{drawCopy()}</ChatContext>,
      onLongPress: (erase) =>
        erase ? void deletemessage(session, [message]) : session.toggleSelected(message),
    });
  }

  return {
    ...useLongPress(open),
    onKeyDown(event: KeyboardEvent<HTMLElement>): void {
      // Enter on a button inside the bubble also arrives here, and must not open the menu.
      if (event.key !== "Enter" || event.target !== event.currentTarget) return;
      event.preventDefault();
      open(event.currentTarget);
    },
  };
}
