/** What a chat's row shows: at once from the caches, then in full from the database. */
import { RefusalError, refusalCode } from "@/api/errors";
import { currentUserNumber } from "@/core/account";
import { inBackground, logFailure } from "@/core/debugLog";
import { getChatDraftValue } from "@/core/drafts";
import { dbService } from "@/db";
import { foundingLine, generateMessage } from "@/messaging/chats/previews";
import { eraseForEveryone } from "@/messaging/control/chats/erasing";
import { getFriendFromNativeSettings } from "@/messaging/friends/lookup";
import { EMsgTypes } from "@/wire/enums";
import type { ChatDetails } from "@/wire/records/conversation";
import type { FriendProfile } from "@/wire/records/friend";
import type { MessageRecord } from "@/wire/records/message";
import { cachedPartner, chatTitle, partnerOf } from "./partner";
import { type Preview, previewOf } from "./preview";

export interface RowState {
  chat: ChatDetails;
  last: MessageRecord | null;
  preview: Preview;
  unreadCount: number;
}

function compose(listed: ChatDetails, last: MessageRecord | null): RowState {
  const { chatId } = listed;
  const chat = dbService.getCachedConversationById(chatId) ?? listed;
  const preview = previewOf({
    message: last,
    name: chatTitle(chat, cachedPartner(chatId)),
    hasDraft: getChatDraftValue(chatId) !== "",
    isLocked: chat.offlineLocked || chat.chatLockedFor[currentUserNumber()] === true,
  });
  const unreadCount = dbService.getChatCountInPreferences(chatId);
  return { chat, last, preview, unreadCount };
}

/** The cached message holds nothing that somebody wrote. */
const lacksWords = ({ type, content }: MessageRecord) =>
  !content && (type === EMsgTypes.text || type === EMsgTypes.acceptedCall);

export function cachedRowState(chat: ChatDetails): RowState {
  const last = dbService.getLastMessageForChatInPreferences(chat.chatId);
  const state = compose(chat, last);
  // An empty line for a moment is calmer than one that changes.
  return last && lacksWords(last) && !state.preview.icon && !state.preview.tone
    ? { ...state, preview: { text: "" } }
    : state;
}

async function lastMessageOf(chatId: string): Promise<MessageRecord | null> {
  const cached = dbService.getLastMessageForChatInPreferences(chatId);
  if (!cached) return dbService.getLastMessageOfConversation(chatId);
  if (!lacksWords(cached)) return cached;
  return (await dbService.getMessagebyCreated({ ...cached, conversationId: chatId })) ?? cached;
}

export async function loadRowState(chat: ChatDetails): Promise<RowState> {
  const [last] = await Promise.all([
    lastMessageOf(chat.chatId),
    dbService.getConversationsCountbyId(chat.chatId),
  ]);
  const state = compose(chat, last);
  const event =
    chat.isGroup &&
    !state.preview.tone &&
    (await (last ? generateMessage(last) : foundingLine(chat.creator)));
  return event ? { ...state, preview: { ...state.preview, text: event } } : state;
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
      inBackground("Erasing a closed account's chat", eraseForEveryone(chatId, { notify: false }));
    } else logFailure("Looking up a chat's partner", error);
    return null;
  }
}
