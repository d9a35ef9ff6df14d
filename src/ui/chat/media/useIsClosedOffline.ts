import { useIsSocketConnected } from "@/core/state/socket";
import { dbService } from "@/db";

/**
 * An offline lock closes a chat's files with the chat, or a person who opened them first could go
 * offline and look on.
 */
export function useIsClosedOffline(chatId: string): boolean {
  const isConnected = useIsSocketConnected();
  return !isConnected && dbService.getCachedConversationById(chatId)?.offlineLocked === true;
}
