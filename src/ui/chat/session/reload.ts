import { logFailure } from "@/core/debugLog";
import { dbService } from "@/db";
import type { TextMatch } from "@/db/messages/search";
import type { ChatDetails } from "@/wire/records/conversation";
import type { MessageRecord } from "@/wire/records/message";
import { keepIfSame } from "./keepIfSame";
import { reconcile } from "./messageWindow";
import type { ChatState } from "./state";
import type { ChatSession, ChatStore } from "./types";

/** The screen may be ahead of the row, so only what has changed in the row is taken over. */
export function followRow({ chat: held }: ChatState, row: ChatDetails) {
  const hasNewTimer = row.bubbleMessageTimer !== held.bubbleMessageTimer;
  return {
    chat: keepIfSame(held, row),
    ...(hasNewTimer && { bubbleDuration: row.bubbleMessageTimer }),
  };
}

export const hasWords = (message?: MessageRecord): message is MessageRecord =>
  message !== undefined &&
  !(message.isMsgDeleted || message.isDeleted || message.isBubbleTimerFinished);

/** The words of a message that has gone must not live on in a quote, an edit or a search. */
async function readSingledOut(store: ChatStore): Promise<void> {
  const asked = store.get();
  const { chatId, replyingTo, editing, selection, search } = asked;
  const named = [replyingTo ?? [], editing ?? [], selection ?? []].flat();
  if (named.length === 0 && search.hits.length === 0) return;
  const createds = named.map(({ created }) => created);
  const [read, left] = await Promise.all([
    dbService.getMessagesByCreated(chatId, createds, asked.me),
    dbService.matchesLeft(chatId, search.hits, asked.me),
  ]);
  const stored = new Map(read.map((message) => [message.id, message]));
  const current = (held: readonly MessageRecord[]) =>
    held.flatMap(({ id }) => stored.get(id) ?? []);

  const now = store.get();
  if (replyingTo && now.replyingTo === replyingTo) {
    const quoted = stored.get(replyingTo.id);
    store.set({ replyingTo: hasWords(quoted) ? keepIfSame(replyingTo, quoted) : null });
  }
  if (editing && now.editing === editing && !hasWords(stored.get(editing.id))) {
    store.set({ editing: null });
  }
  if (selection && now.selection === selection) {
    store.set({ selection: reconcile(selection, current(selection)) });
  }
  if (now.search === search) {
    const isLeft = ({ id }: TextMatch) => left.has(id);
    const hits = search.hits.filter(isLeft);
    // The next step leads to the one behind it, whichever have gone.
    const position = search.hits.slice(0, search.position + 1).filter(isLeft).length - 1;
    if (hits.length < search.hits.length) store.set({ search: { ...search, hits, position } });
  }
}

export async function reloadChat(session: ChatSession, renew: () => Promise<void>): Promise<void> {
  try {
    const renewed = renew();
    await Promise.all([
      renewed,
      session.kind.readDetails(session, renewed),
      readSingledOut(session),
    ]);
    // Somebody who may write no more has no field for the edit, nor a button that ends it.
    const { editing } = session.get();
    if (editing && !session.takesEdit(editing)) session.edit(null);
  } catch (error) {
    logFailure("Reading an open chat again", error);
  }
}
