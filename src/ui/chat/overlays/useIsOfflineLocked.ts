import { useSyncExternalStore } from "react";
import { globalState } from "@/core/globalState";
import { appStore } from "@/core/store";
import { useChat } from "../session/context";

/** A chat under the offline lock may be read only while the app is connected. */
export function useIsOfflineLocked(): boolean {
  const isLocked = useChat(({ chat }) => chat.offlineLocked);
  // The store hears of every change, but its own flag says "connected" until a first attempt fails.
  return useSyncExternalStore(appStore.subscribe, () => isLocked && !globalState.isSocketConnected);
}
