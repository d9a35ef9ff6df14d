import { useEffect, useEffectEvent } from "react";
import { onChatChange } from "@/core/chats/chatChanges";

/** Calls `read` after the chat has changed, for as long as the component is mounted. */
export function useChatChange(chatId: string, read: () => unknown): void {
  const onChange = useEffectEvent(read);
  useEffect(() => onChatChange(chatId, () => onChange()), [chatId]);
}
