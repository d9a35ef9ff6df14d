/** What a chat's row shows, in full from the database. */
import { RefusalError, refusalCode } from "@/api/errors";
import { currentUserNumber } from "@/core/account";
import { inBackground, logFailure } from "@/core/debugLog";
import { dbService } from "@/db";
import { lacksWords } from "@/db/conversations/lastWords";
import { foundingLine, generateMessage } from "@/messaging/chats/messageLines";
import { eraseChatForEveryone } from "@/messaging/control/chats/erasing";
import { getFriendFromNativeSettings } from "@/messaging/friends/lookup";
import { textWithNames } from "@/services/texts/mentions";
import type { ChatDetails } from "@/wire/records/conversation";
import type { FriendProfile } from "@/wire/records/friend";
import type { MessageRecord } from "@/wire/records/message";
import { partnerOf } from "../partner";
import { hasWords, LONGEST_TEXT } from "./rowLine";
import { compose, type RowState } from "./rowState";

/**
 * Tries the copy in the preferences first. Without one, the database is asked for the last
 * message; a copy that lacks its words is replaced by the full record, or used as it is if that
 * can't be found.
 */
async function lastMessageOf(chatId: string): Promise<MessageRecord | null> {
  const cached = dbService.getLastMessageForChatInPreferences(chatId);
  if (!cached) return dbService.getLastMessageOfConversation(chatId);
  if (!lacksWords(cached)) return cached;
  return (await dbService.getMessagebyCreated({ ...cached, conversationId: chatId })) ?? cached;
}

/** "Kofi: I can take three in the car". `undefined` when nobody can be named. */
async function groupLine(
  last: MessageRecord | null,
  { creator }: ChatDetails,
): Promise<string | undefined> {
  // A group without messages is described by how it was founded.
  if (!last) return foundingLine(creator);
  // Names are put in before the cut, so a mention isn't split before it can be replaced. 500
  // characters come out as 200.
  const words = hasWords(last) ? (await textWithNames(last)).slice(0, LONGEST_TEXT) : "";
  // An empty result becomes undefined, so that it doesn't count as a line.
  return ((await generateMessage(last, words)) ?? words) || undefined;
}

export async function loadRowState(chat: ChatDetails): Promise<RowState> {
  // Neither lookup needs the other, so they run side by side; if one fails, the whole load fails.
  const [message, { hasDot }] = await Promise.all([
    lastMessageOf(chat.chatId),
    dbService.getNews(chat.chatId),
  ]);
  // The dot may be for another message than the last.
  const last = message && { ...message, dotBadge: hasDot };
  return compose(chat, last, chat.isGroup ? await groupLine(last, chat) : undefined);
}

/** Fetches a partner who isn't cached. A chat whose partner has closed the account goes. */
export async function loadPartner(chatId: string): Promise<FriendProfile | null> {
  // Remembered before the wait, to be compared once the lookup has failed.
  const account = currentUserNumber();
  const partner = partnerOf(chatId);
  // Groups have no partner and end here without a lookup.
  if (!partner) return null;
  try {
    return await getFriendFromNativeSettings(partner);
  } catch (error) {
    // This one refusal counts as a closed account. Other errors, such as a lost connection, are
    // logged and leave the chat alone.
    const isGone = error instanceof RefusalError && refusalCode(error.data) === "friend_deleted";
    // After a switch of accounts during the lookup, the erasure would run under the wrong account,
    // so the error is merely logged.
    if (isGone && account === currentUserNumber()) {
      inBackground(
        "Erasing a closed account's chat",
        eraseChatForEveryone(chatId, { notify: false }),
      );
    } else logFailure("Looking up a chat's partner", error);
    return null;
  }
}
