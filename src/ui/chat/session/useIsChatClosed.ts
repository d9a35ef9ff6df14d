import { useCallback, useEffect, useEffectEvent, useSyncExternalStore } from "react";
import { onChatChange } from "@/core/chats/chatChanges";
import { socketState } from "@/core/state/socket";
import { dbService } from "@/db";
import { isChatClosed } from "@/services/chat/closedChat";
import { allOf } from "./liveEvents";

/** For what shows a chat's words or files elsewhere than in the chat. */
export function useIsChatClosed(chatId: string): boolean {
  const follow = useCallback(
    (listener: () => void) =>
      allOf(socketState.subscribe(listener), onChatChange(chatId, listener)),
    [chatId],
  );
  return useSyncExternalStore(follow, () => {
    const chat = dbService.getCachedConversationById(chatId);
    return chat !== null && isChatClosed(chat);
  });
}

/**
 * Whatever shows a chat's words or files over other screens closes with the chat, or a person who opened it first could
 * go offline and look on.
 */
export function useCloseWithChat(chatId: string, close: () => void): void {
  const isClosed = useIsChatClosed(chatId);
  const onClosed = useEffectEvent(close);
  useEffect(() => {
    if (isClosed) onClosed();
  }, [isClosed]);
}
