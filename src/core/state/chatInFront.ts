import { createStore } from "../createStore";

/**
 * The id of the chat that is in front, with nothing but layers over it; empty for none. The chat's
 * screen sets it.
 */
export const chatInFront = createStore("");

/**
 * Call it before waiting for what is to open a chat. The result turns false once the person has gone on to
 * another one: the rest of what he writes there would go to somebody else.
 */
export function watchChatInFront(): () => boolean {
  const before = chatInFront.get();
  return () => ["", before].includes(chatInFront.get());
}
