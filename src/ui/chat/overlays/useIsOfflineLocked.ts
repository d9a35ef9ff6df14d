import { useAppSelector } from "@/core/store";
import { useChat } from "../session/context";

/** A chat under the offline lock may be read only while the app is connected. */
export function useIsOfflineLocked(): boolean {
  const isLocked = useChat(({ chat }) => chat.offlineLocked);
  // The slice is true while the socket is down.
  return useAppSelector((state) => isLocked && state.isSocketConnected);
}
