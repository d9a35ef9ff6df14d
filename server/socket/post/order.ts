/** What somebody writes to one person, or into one group, keeps its order, though some of it was put off. */
import { hasTrait } from "@/wire/messageTypes";
import type { Asker } from "../../security/lookups";
import { MINUTE } from "../../time";

interface Message {
  type: string;
  created: string;
}

/** The app sends again what was put off, and sooner. A message that never gets through silences nobody for longer. */
const LONGEST_WAIT = MINUTE;

/**
 * By connection and by receiver: the first message that was put off. On its next connection the app sends all of them
 * before anything else.
 */
const putOff = new WeakMap<Asker, Map<string, { created: string; until: number }>>();

/** Asks `mayGo` about a message. Once one was put off, those written after it are, until it comes again. */
export function isNextInOrder(
  sender: Asker,
  to: string,
  { type, created }: Message,
  mayGo: () => boolean,
): boolean {
  if (!hasTrait(type, "content")) return mayGo();
  const waiting = putOff.get(sender) ?? new Map();
  const first = waiting.get(to);
  const isFirst = first?.created === created;
  if (first && !isFirst && Date.now() < first.until) return false;
  const isNext = mayGo();
  if (isNext && isFirst) waiting.delete(to);
  if (!isNext && !isFirst) waiting.set(to, { created, until: Date.now() + LONGEST_WAIT });
  putOff.set(sender, waiting);
  return isNext;
}
