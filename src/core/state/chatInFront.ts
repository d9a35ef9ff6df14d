import { createStore } from "../createStore";

/**
 * The id of the chat that is in front, with nothing but layers over it; empty for none. The chat's
 * screen sets it.
 */
export const chatInFront = createStore("");

let tabsChosen = 0;

/** For the tab bar: whoever chooses there has gone on from what he tapped before. */
export function noteTabChosen(): void {
  tabsChosen++;
}

/**
 * Call it before waiting for what is to open a chat. The result turns false once the person has gone on to
 * another one, where the rest of what he writes would go to somebody else, or to another tab.
 */
export function watchChatInFront(): () => boolean {
  const before = chatInFront.get();
  const tab = tabsChosen;
  return () => tab === tabsChosen && ["", before].includes(chatInFront.get());
}
