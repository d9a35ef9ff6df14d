import { useCallback, useSyncExternalStore } from "react";
import { onChatChange } from "@/core/chats/chatChanges";
import { allOf } from "@/core/events";
import { chatsHeard } from "@/core/state/socket";
import { isClosedNow } from "@/services/chat/closedChat";

/** For a screen that shows a chat's words or files elsewhere than in the chat. A modal goes by itself. */
export function useIsChatClosed(chatId: string): boolean {
  const follow = useCallback(
    (listener: () => void) => allOf(chatsHeard.subscribe(listener), onChatChange(chatId, listener)),
    [chatId],
  );
  return useSyncExternalStore(follow, () => isClosedNow(chatId));
}
