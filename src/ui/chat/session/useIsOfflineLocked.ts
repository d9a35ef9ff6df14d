import { useChat } from "./context";

/** As `isChatClosed`, for the offline lock of the open chat. */
export function useIsOfflineLocked(): boolean {
  return useChat(({ chat, isHeard }) => chat.offlineLocked && !isHeard);
}
