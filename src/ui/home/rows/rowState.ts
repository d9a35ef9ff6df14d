/** What a chat's row shows: at once from the caches, then in full from the database. */
import { RefusalError, refusalCode } from "@/api/errors";
import { currentUserNumber } from "@/core/account";
import { getChatDraftValue } from "@/core/chats/drafts";
import { inBackground, logFailure } from "@/core/debugLog";
import { dbService } from "@/db";
import { mayWriteIn } from "@/groups/standing";
import { foundingLine, generateMessage } from "@/messaging/chats/messageLines";
import { eraseChatForEveryone } from "@/messaging/control/chats/erasing";
import { getFriendFromNativeSettings } from "@/messaging/friends/lookup";
import { textWithNames } from "@/services/texts/mentions";
import { EMsgTypes } from "@/wire/enums";
import type { ChatDetails } from "@/wire/records/conversation";
import { type FriendProfile, isBlocked } from "@/wire/records/friend";
import type { MessageRecord } from "@/wire/records/message";
import { cachedPartner, chatTitle, isNoteToSelf, partnerOf } from "../partner";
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

function compose(listed: ChatDetails, last: MessageRecord | null, line?: string): RowState {
  const { chatId } = listed;
  const chat = dbService.getCachedConversationById(chatId) ?? listed;
  const partner = cachedPartner(chatId);
  const unreadCount = dbService.getChatCountInPreferences(chatId);
  const preview = previewOf({
    message: last,
    name: chatTitle(chat, partner),
    line,
    // What somebody has written meanwhile is news; the draft isn't.
    hasDraft: unreadCount === 0 && getChatDraftValue(chatId) !== "" && takesDraft(chat, partner),
    isLocked: chat.offlineLocked || chat.chatLockedFor[currentUserNumber()] === true,
  });
  // Each note to self is stored with a dot, and is no news to its author.
  const hasDot = last?.dotBadge === true && !isNoteToSelf(chatId);
  // After a restore, the messages that moved the chat up may be missing.
  const time = Number(last?.time ?? (chat.updated || chat.created));
  return { chat, preview, time, unreadCount, hasDot };
}

/** The cached message holds nothing that somebody wrote. */
const lacksWords = ({ type, content }: MessageRecord) =>
  !content && (type === EMsgTypes.text || type === EMsgTypes.acceptedCall);

export function cachedRowState(chat: ChatDetails): RowState {
  const last = dbService.getLastMessageForChatInPreferences(chat.chatId);
  // An empty line for a moment is calmer than one that changes.
  const isIncomplete = chat.isGroup || (last && lacksWords(last));
  return compose(chat, last, isIncomplete ? "" : undefined);
}

async function lastMessageOf(chatId: string): Promise<MessageRecord | null> {
  const cached = dbService.getLastMessageForChatInPreferences(chatId);
  if (!cached) return dbService.getLastMessageOfConversation(chatId);
  if (!lacksWords(cached)) return cached;
  const stored = await dbService.getMessagebyCreated({ ...cached, conversationId: chatId });
  // The dot may be for an earlier message, which never arrived.
  return stored ? { ...stored, dotBadge: stored.dotBadge || cached.dotBadge } : cached;
}

/** "Kofi: I can take three in the car". `undefined` when nobody can be named. */
async function groupLine(
  last: MessageRecord | null,
  { creator }: ChatDetails,
): Promise<string | undefined> {
  if (!last) return foundingLine(creator);
  const words = hasWords(last) ? (await textWithNames(last)).slice(0, LONGEST_TEXT) : "";
  return ((await generateMessage(last, words)) ?? words) || undefined;
}

export async function loadRowState(chat: ChatDetails): Promise<RowState> {
  const [last] = await Promise.all([
    lastMessageOf(chat.chatId),
    dbService.getConversationsCountbyId(chat.chatId),
  ]);
  return compose(chat, last, chat.isGroup ? await groupLine(last, chat) : undefined);
}

/** Fetches a partner who isn't cached. A chat whose partner has closed the account goes. */
export async function loadPartner(chatId: string): Promise<FriendProfile | null> {
  const account = currentUserNumber();
  const partner = partnerOf(chatId);
  if (!partner) return null;
  try {
    return await getFriendFromNativeSettings(partner);
  } catch (error) {
    const isGone = error instanceof RefusalError && refusalCode(error.data) === "friend_deleted";
    if (isGone && account === currentUserNumber()) {
      inBackground(
        "Erasing a closed account's chat",
        eraseChatForEveryone(chatId, { notify: false }),
      );
    } else logFailure("Looking up a chat's partner", error);
    return null;
  }
}
