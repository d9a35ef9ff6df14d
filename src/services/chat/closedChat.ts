import { currentUserNumber } from "@/core/account";
import { chatsHeard } from "@/core/state/socket";
// Not from `@/db`: the host of the modals asks this, and loads before the start page.
import { getCachedConversationById } from "@/db/conversations/read";
import type { ChatDetails } from "@/wire/records/conversation";

/**
 * Whether nothing of the chat may be read now, here or elsewhere: a screenshot has locked its owner out, or the
 * offline lock waits for word from the server.
 */
export function isChatClosed(chat: Pick<ChatDetails, "chatLockedFor" | "offlineLocked">): boolean {
  return (
    chat.chatLockedFor[currentUserNumber()] === true || (chat.offlineLocked && !chatsHeard.get())
  );
}

/** The same for a chat that only its id is known of. */
export function isClosedNow(chatId: string): boolean {
  const chat = getCachedConversationById(chatId);
  return chat !== null && isChatClosed(chat);
}
