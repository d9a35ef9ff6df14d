import { useIsSocketConnected } from "@/core/state/socket";
import { useChat } from "./context";

/** A chat under the offline lock may be read only while the app is connected. */
export function useIsOfflineLocked(): boolean {
  const isLocked = useChat(({ chat }) => chat.offlineLocked);
  const isConnected = useIsSocketConnected();
  return isLocked && !isConnected;
}
