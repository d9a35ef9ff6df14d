import { createStore } from "../createStore";
import { globalState } from "../globalState";

/**
 * The id of the chat that is in front, with nothing but layers over it; empty for none. The chat's
 * screen sets it.
 */
export const chatInFront = createStore("");

/** Whether the latest tapped notification has been followed, be it to its chat or nowhere. */
export const isTapFollowed = createStore(false);

/** Where a tapped notification leads, once the chats may show. */
export function noteTap(pushToken: string, chatId: string): void {
  isTapFollowed.set(false);
  globalState.setPushId = pushToken;
  globalState.tappedChatId = chatId;
}

let choices = 0;

/** For the tab bar, the rows of chats and the banners: whoever chooses there has gone on from what he tapped before. */
export function noteChoice(): void {
  choices++;
}

/**
 * Call it before waiting for what is to open a chat. The result turns false once the person has gone on to
 * another one, where the rest of what he writes would go to somebody else, or to another tab or row.
 */
export function watchChatInFront(): () => boolean {
  const before = chatInFront.get();
  const choice = choices;
  return () => choice === choices && ["", before].includes(chatInFront.get());
}

let entry = { id: 0, isWanted: watchChatInFront() };

/**
 * For a tapped notification, or a link, that reaches the running app. One that starts the app needs no call. Whoever taps
 * another has gone on from the first.
 */
export function noteEntry(): void {
  noteChoice();
  entry = { id: entry.id + 1, isWanted: watchChatInFront() };
}

/**
 * What has led the person into the app. Ask before following it, and by `isWanted` whether he still waits for that: the chat
 * list may be there long before.
 */
export const latestEntry = () => entry;
