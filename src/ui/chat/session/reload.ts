import { logFailure } from "@/core/debugLog";
import { dbService } from "@/db";
import { type ChatDetails, toChatDetails } from "@/wire/records/conversation";
import { friendProfileFrom } from "@/wire/records/friend";
import type { MessageRecord } from "@/wire/records/message";
import { isStrangerToPartner, limitsOf } from "./limits";
import type { ChatState } from "./state";
import { type ChatStore, keepIfSame } from "./store";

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

/** Null when it was erased or has run out. */
async function asStoredNow(message: MessageRecord, account: string) {
  const stored = await dbService.getMessagebyCreated(message, account);
  const isGone = !stored || stored.isMsgDeleted || stored.isDeleted || stored.isBubbleTimerFinished;
  return isGone ? null : keepIfSame(message, stored);
}

/** The words of a message that has gone must not live on above the composer. */
async function readQuote(store: ChatStore): Promise<void> {
  const { replyingTo, me } = store.get();
  if (!replyingTo) return;
  const current = await asStoredNow(replyingTo, me);
  if (store.get().replyingTo === replyingTo) store.set({ replyingTo: current });
}

export async function reloadChat(store: ChatStore, renew: () => Promise<void>): Promise<void> {
  try {
    await Promise.all([renew(), readDetails(store), readQuote(store)]);
    await readLimits(store);
  } catch (error) {
    logFailure("Reading an open chat again", error);
  }
}
