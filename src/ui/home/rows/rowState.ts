/** What a chat's row shows at once, from the caches. `loadRow.ts` has it in full. */
import { currentUserNumber } from "@/core/account";
import { getChatDraftValue } from "@/core/chats/drafts";
import {
  getChatCountInPreferences,
  getLastMessageForChatInPreferences,
} from "@/db/conversations/entries";
import { lacksWords, withWords } from "@/db/conversations/lastWords";
import { getCachedConversationById } from "@/db/conversations/read";
import { getFriendInPreferences } from "@/db/profiles/preferenceCopy";
import { countAsking, mayWriteIn } from "@/groups/standing";
import { authorNameOf, byAuthor } from "@/messaging/chats/lines";
import type { ChatDetails } from "@/wire/records/conversation";
import { type FriendProfile, isBlocked } from "@/wire/records/friend";
import type { MessageRecord } from "@/wire/records/message";
import { cachedPartner, chatTitle, isNoteToSelf } from "../partner";
import { hasWords, LONGEST_TEXT, type Preview, previewOf } from "./rowLine";

export interface RowState {
  chat: ChatDetails;
  preview: Preview;
  /** When that happened, in milliseconds. Without a message, what the list orders the chat by. */
  time: number;
  unreadCount: number;
  /** Something happened in the chat that doesn't count as unread. */
  hasDot: boolean;
}

/** Where nothing can be written any more, the draft is out of sight and can't be sent. */
function takesDraft(chat: ChatDetails, partner: FriendProfile | null): boolean {
  if (chat.isGroup) return mayWriteIn(chat);
  return !partner || !isBlocked(partner);
}

export function compose(listed: ChatDetails, last: MessageRecord | null, line?: string): RowState {
  const { chatId } = listed;
  const chat = getCachedConversationById(chatId) ?? listed;
  const partner = cachedPartner(chatId);
  const unreadCount = getChatCountInPreferences(chatId);
  const asking = countAsking(chat);
  const preview = previewOf({
    message: last,
    name: chatTitle(chat, partner),
    line,
    // What somebody has written meanwhile is news; the draft isn't.
    hasDraft: unreadCount === 0 && getChatDraftValue(chatId) !== "" && takesDraft(chat, partner),
    asking: unreadCount === 0 ? asking : 0,
    isLocked: chat.offlineLocked || chat.chatLockedFor[currentUserNumber()] === true,
  });
  // Each note to self is stored with a dot, and is no news to its author.
  const hasDot = asking > 0 || (last?.dotBadge === true && !isNoteToSelf(chatId));
  // After a restore, the messages that moved the chat up may be missing.
  const time = Number(last?.time ?? (chat.updated || chat.created));
  return { chat, preview, time, unreadCount, hasDot };
}

/** "Kofi: I can take three in the car", unless somebody has to be looked up for it. */
function groupLineAtHand(last: MessageRecord | null): string {
  if (!last || !hasWords(last) || last.metaData.isMentioned) return "";
  const words = last.content.slice(0, LONGEST_TEXT);
  if (last.isMine) return byAuthor(words, true);
  const author = getFriendInPreferences(last.user);
  return author ? byAuthor(words, false, authorNameOf(author)) : "";
}

export function cachedRowState(chat: ChatDetails): RowState {
  const entry = getLastMessageForChatInPreferences(chat.chatId);
  const last = entry && withWords(entry);
  if (chat.isGroup) return compose(chat, last, groupLineAtHand(last));
  // An empty line for a moment is calmer than one that changes.
  return compose(chat, last, last && lacksWords(last) ? "" : undefined);
}
