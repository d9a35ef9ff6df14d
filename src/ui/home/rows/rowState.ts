/** What a chat's row shows: at once from the caches, then in full from the database. */
import { RefusalError, refusalCode } from "@/api/errors";
import { currentUserNumber } from "@/core/account";
import { getChatDraftValue } from "@/core/chats/drafts";
import { inBackground, logFailure } from "@/core/debugLog";
import { dbService } from "@/db";
import { foundingLine, generateMessage } from "@/messaging/chats/messageLines";
import { eraseChatForEveryone } from "@/messaging/control/chats/erasing";
import { getFriendFromNativeSettings } from "@/messaging/friends/lookup";
import { textWithNames } from "@/services/texts/mentions";
import { EMsgTypes } from "@/wire/enums";
import type { ChatDetails } from "@/wire/records/conversation";
import type { FriendProfile } from "@/wire/records/friend";
import type { MessageRecord } from "@/wire/records/message";
import { cachedPartner, chatTitle, isNoteToSelf, partnerOf } from "../partner";
import { hasWords, LONGEST_TEXT, type Preview, previewOf } from "./rowLine";

export interface RowState {
  chat: ChatDetails;
  preview: Preview;
  /** When that happened, in milliseconds; 0 if nothing has. */
  time: number;
  unreadCount: number;
  /** Something happened in the chat that doesn't count as unread. */
  hasDot: boolean;
}

function compose(listed: ChatDetails, last: MessageRecord | null, line?: string): RowState {
  const { chatId } = listed;
  const chat = dbService.getCachedConversationById(chatId) ?? listed;
  const unreadCount = dbService.getChatCountInPreferences(chatId);
  const preview = previewOf({
    message: last,
    name: chatTitle(chat, cachedPartner(chatId)),
    line,
    // What somebody has written meanwhile is news; the draft isn't.
    hasDraft: unreadCount === 0 && getChatDraftValue(chatId) !== "",
    isLocked: chat.offlineLocked || chat.chatLockedFor[currentUserNumber()] === true,
  });
  // Each note to self is stored with a dot, and is no news to its author.
  const hasDot = last?.dotBadge === true && !isNoteToSelf(chatId);
  // A group without messages tells of its founding.
  const time = Number(last?.time ?? (chat.isGroup ? chat.created : 0));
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
