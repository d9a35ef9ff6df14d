import { useStore } from "@/core/createStore";
import { chatsHeard } from "@/core/state/socket";
import { useChat } from "./context";

/** As `isChatClosed`, for the offline lock of the open chat. */
export function useIsOfflineLocked(): boolean {
  const isLocked = useChat(({ chat }) => chat.offlineLocked);
  const isHeard = useStore(chatsHeard);
  return isLocked && !isHeard;
}
