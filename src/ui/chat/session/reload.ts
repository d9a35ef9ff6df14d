import { logFailure } from "@/core/debugLog";
import { dbService } from "@/db";
import { type ChatDetails, toChatDetails } from "@/wire/records/conversation";
import { friendProfileFrom } from "@/wire/records/friend";
import type { MessageRecord } from "@/wire/records/message";
import { keepIfSame } from "./keepIfSame";
import { isStrangerToPartner, limitsOf } from "./limits";
import { reconcile } from "./messageWindow";
import type { ChatState } from "./state";
import type { ChatStore } from "./store";

/** The screen may be ahead of the row, so only what has changed in the row is taken over. */
function followRow({ chat: held }: ChatState, row: ChatDetails): Partial<ChatState> {
  const hasNewTimer = row.bubbleMessageTimer !== held.bubbleMessageTimer;
  return {
    chat: keepIfSame(held, row),
    ...(hasNewTimer && { bubbleDuration: row.bubbleMessageTimer }),
    ...(row.isSpam !== held.isSpam && { isSpamChat: row.isSpam }),
    ...(row.isInFriendsSpam !== held.isInFriendsSpam && { isInFriendsSpam: row.isInFriendsSpam }),
  };
}

async function readDetails(store: ChatStore): Promise<void> {
  const { chatId, me, otherUser } = store.get();
  const [row, friend] = await Promise.all([
    dbService.getConversationsbyId(chatId, me),
    dbService.getFriendByNumber(otherUser.userNumber, me),
  ]);
  const state = store.get();
  store.set({
    ...(row && followRow(state, toChatDetails(row))),
    ...(friend && { otherUser: keepIfSame(state.otherUser, friendProfileFrom(friend)) }),
  });
}

async function readLimits(store: ChatStore): Promise<void> {
  const written = isStrangerToPartner(store.get())
    ? await dbService.getMessagesDataForUnknownQuon(store.get().chatId)
    : null;
  store.set({ limits: keepIfSame(store.get().limits, limitsOf(store.get(), written)) });
}

const hasWords = (message?: MessageRecord): message is MessageRecord =>
  message !== undefined &&
  !(message.isMsgDeleted || message.isDeleted || message.isBubbleTimerFinished);

/** The words of a message that has gone must not live on in a quote, an edit or a search. */
async function readSingledOut(store: ChatStore): Promise<void> {
  const asked = store.get();
  const { chatId, replyingTo, editing, selection, search } = asked;
  const named = [replyingTo ?? [], editing ?? [], selection ?? [], search.hits].flat();
  if (named.length === 0) return;
  const createds = named.map(({ created }) => created);
  const read = await dbService.getMessagesByCreated(chatId, createds, asked.me);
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
    const hits = search.hits.filter(({ id }) => hasWords(stored.get(id)));
    if (hits.length < search.hits.length) store.set({ search: { ...search, hits } });
  }
}

export async function reloadChat(store: ChatStore, renew: () => Promise<void>): Promise<void> {
  try {
    await Promise.all([renew(), readDetails(store), readSingledOut(store)]);
    await readLimits(store);
  } catch (error) {
    logFailure("Reading an open chat again", error);
  }
}
