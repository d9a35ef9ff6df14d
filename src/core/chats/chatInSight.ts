import { device } from "@/device";
import { mayShowChats, subscribeToLock } from "../appLock";
import { callState } from "../state/calls";
import { chatInFront } from "../state/chatInFront";

/** The screens can be read: the app isn't hidden, and neither a lock nor a call's own window covers it. */
export function areScreensInSight(): boolean {
  const isCovered = callState.get().isCallLayerVisible || !mayShowChats();
  return device.appState.current() === "active" && !isCovered;
}

/** Hears of whatever may put the screens in or out of sight, in the shape `useSyncExternalStore` reads. */
export function followSight(listener: () => void): () => void {
  const stops = [
    device.appState.onChange(listener),
    subscribeToLock(listener),
    callState.subscribe(listener),
  ];
  return () => stops.forEach((stop) => void stop());
}

/** What comes while another screen, such as the partner's profile, lies over the chat hasn't been read. */
export function isChatInSight(chatId: string): boolean {
  return chatInFront.get() === chatId && areScreensInSight();
}
