import { dbService } from "@/db";
import { isChatClosed } from "@/services/chat/closedChat";
import { mentionNames } from "@/services/texts/mentions";
import { NO_SEARCH } from "../session/state";
import type { ChatSession } from "../session/types";

const SHORTEST_TEXT = 3;
/** Scripts without capitals write many a word in one or two signs, and an emoji is one. */
const SAYS_ENOUGH = /[\p{Lo}\p{Extended_Pictographic}]/u;

const isTooShort = (typed: string) =>
  !typed.trim() || (typed.length < SHORTEST_TEXT && !SAYS_ENOUGH.test(typed));

async function showMatch(session: ChatSession, position: number): Promise<void> {
  const { search } = session.get();
  const hit = search.hits[position];
  if (!hit) return;
  session.set({ search: { ...search, position } });
  await session.jumpTo(hit.created);
}

/** On the oldest match, shows that one again: the person may have scrolled away from it. */
export function showOlderMatch(session: ChatSession): Promise<void> {
  const { search } = session.get();
  return showMatch(session, Math.min(search.position + 1, search.hits.length - 1));
}

export function showNewerMatch(session: ChatSession): Promise<void> {
  return showMatch(session, session.get().search.position - 1);
}

/** Searches the whole chat, and shows the newest match. */
export async function searchChat(session: ChatSession, typed: string): Promise<void> {
  const { chatId, search: before } = session.get();
  if (!before.isOpen) return;
  if (isTooShort(typed)) return session.set({ search: { ...NO_SEARCH, isOpen: true } });

  session.set({ search: { ...before, text: typed } });
  // The field stays where a lock covers the messages.
  const isClosed = isChatClosed(session.get().chat);
  const hits = isClosed ? [] : await dbService.findMatches(chatId, typed, await mentionNames());
  const { search } = session.get();
  if (search.text !== typed) return;
  session.set({ search: { ...search, hits, position: 0, isInVain: hits.length === 0 } });
  await showMatch(session, 0);
}
