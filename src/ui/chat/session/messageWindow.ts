/**
 * A chat holds a stretch of its messages, which slides as the person scrolls. So reading it again
 * after an event costs the same in a chat of fifty messages and in one of fifty thousand.
 */
import type { ChatSearch } from "@/services/chat/routes";
import { EMsgTypes } from "@/wire/enums";
import type { MessageRecord } from "@/wire/records/message";
import { keepIfSame } from "./keepIfSame";

export const PAGE_SIZE = 100;
/** What is kept of the held messages when a page is added. */
export const KEPT_WHEN_PAGING = 2 * PAGE_SIZE;

export interface MessageWindow {
  /** Newest first, one for each `time`. */
  messages: readonly MessageRecord[];
  hasOlder: boolean;
  hasNewer: boolean;
  /** The chat's newest message, whether it is held or not. */
  newest: MessageRecord | null;
  /** The newest two calls or notices, once the chat has three. */
  lastLogCreated: string;
  previousLogCreated: string;
}

export interface FirstMessages extends ChatSearch {
  /** Newest first. */
  messages: readonly MessageRecord[];
  hasOlder: boolean;
  lastLogCreated?: string;
  previousLogCreated?: string;
}

/** A chat that opens on a search hit comes with its newest message, and then those around the hit. */
export function firstWindow(first: FirstMessages): MessageWindow {
  const { messages, searchedData, hasOlder, lastLogCreated = "", previousLogCreated = "" } = first;
  const all = messages.filter(({ type }) => type !== EMsgTypes.reaction);
  const hit = all.findIndex(({ created }) => created === searchedData?.messages[0]?.created);
  const start = Math.max(0, hit - PAGE_SIZE);
  const end = Math.max(0, hit) + PAGE_SIZE;
  return {
    messages: all.slice(start, end),
    hasOlder: end < all.length || hasOlder,
    hasNewer: start > 0,
    newest: all[0] ?? null,
    lastLogCreated,
    previousLogCreated,
  };
}

/** The messages as just read, in which those that haven't changed are the held objects. */
export function reconcile(
  held: readonly MessageRecord[],
  read: readonly MessageRecord[],
): readonly MessageRecord[] {
  const heldById = new Map(held.map((message) => [message.id, message]));
  const next = read.map((message) => keepIfSame(heldById.get(message.id), message));
  const isSame = next.length === held.length && next.every((message, at) => message === held[at]);
  return isSame ? held : next;
}

/** A message that the list shows before it is stored: its words have left their field. */
export interface Ahead {
  message: MessageRecord;
  /** The next reading of the chat has it, unless it has been erased since. */
  isStored: boolean;
}

/** What the database knows a message by, from before it is stored. */
export const keyOf = ({ created, user }: MessageRecord) => `${created} ${user}`;

/** The held messages and those that are shown ahead, newest first. */
export function withAhead(
  held: readonly MessageRecord[],
  ahead: readonly Ahead[],
): readonly MessageRecord[] {
  const keys = new Set(ahead.length > 0 ? held.map(keyOf) : []);
  const missing = ahead
    .map(({ message }) => message)
    .filter((message) => !keys.has(keyOf(message)));
  if (missing.length === 0) return held;
  return [...missing, ...held].toSorted((one, other) => Number(other.time) - Number(one.time));
}
