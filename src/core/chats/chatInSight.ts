import { device } from "@/device";
import { mayShowChats } from "../appLock";
import { globalState } from "../globalState";

/** An open chat isn't being read while the app is hidden or a lock covers it. */
export function isChatInSight(chatId: string): boolean {
  const isOpen = globalState.currentChat === chatId;
  return isOpen && device.appState.current() === "active" && mayShowChats();
}
