import { currentUserNumber } from "@/core/account";
import { isSocketConnected } from "@/core/state/socket";
import type { ChatDetails } from "@/wire/records/conversation";

/**
 * Whether nothing of the chat may be read now, here or elsewhere: a screenshot has locked its owner out, or the
 * offline lock waits for a connection.
 */
export function isChatClosed(chat: Pick<ChatDetails, "chatLockedFor" | "offlineLocked">): boolean {
  return (
    chat.chatLockedFor[currentUserNumber()] === true || (chat.offlineLocked && !isSocketConnected())
  );
}
