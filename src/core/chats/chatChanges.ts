/** How screens and badges hear that a chat has changed. Only the database announces it. */
import { currentUserNumber } from "../account";
import { isConcealing } from "../appLock";
import { type Pace, paced } from "../async/paced";
import { type Channel, channel, emitLocalEvent, subscribeTo } from "../events";

/**
 * `messages` with their reactions; `details`, the conversation's own record; `partner`, the record of
 * the other person; `preview`, the last message or draft that the chat's row shows.
 */
export type ChatPart = "messages" | "details" | "partner" | "preview";

export interface ChatChange {
  account: string;
  chatId: string;
  part: ChatPart;
}

type Parts = ReadonlySet<ChatPart>;

const anyChat = channel<Parts>("chatsChanged");
const oneChat = (chatId: string) => channel<Parts>(`chatChanged_${chatId}`);

/** Nobody hears of another account's chats, nor of any while concealing: screens read afresh then. */
export function announceChatChanges(changes: readonly ChatChange[]): void {
  const heard = changes.filter(({ account }) => account === currentUserNumber());
  if (heard.length === 0 || isConcealing()) return;
  const byChat = new Map<string, Set<ChatPart>>();
  for (const { chatId, part } of heard) byChat.set(chatId, new Set(byChat.get(chatId)).add(part));
  for (const [chatId, parts] of byChat) emitLocalEvent(oneChat(chatId), parts);
  emitLocalEvent(anyChat, new Set(heard.map(({ part }) => part)));
}

export interface Following extends Pace {
  /** Which parts of a chat to follow; all of them if left out. */
  parts?: readonly ChatPart[];
}

function follow(changes: Channel<Parts>, read: () => unknown, { parts, ...pace }: Following) {
  const reading = paced("Following a chat's changes", read, pace);
  const unsubscribe = subscribeTo(changes, (changed) => {
    if (!parts || parts.some((part) => changed.has(part))) reading.request();
  });
  return () => {
    unsubscribe();
    reading.stop();
  };
}

/**
 * Calls `read` after changes of the chat, and waits for it to finish before the next call. The
 * result ends the subscription.
 */
export function onChatChange(chatId: string, read: () => unknown, how: Following = {}): () => void {
  return follow(oneChat(chatId), read, how);
}

/** The same for all chats of the account together. */
export function onAnyChatChange(read: () => unknown, how: Following = {}): () => void {
  return follow(anyChat, read, how);
}
