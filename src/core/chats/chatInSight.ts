import { device } from "@/device";
import { mayShowChats, subscribeToLock } from "../appLock";
import { globalState } from "../globalState";
import { callState } from "../state/calls";

/** The screens can be read: the app isn't hidden, and neither a lock nor a call's own window covers it. */
export function areScreensInSight(): boolean {
  const isCovered = callState.get().isCallLayerVisible || !mayShowChats();
  return device.appState.current() === "active" && !isCovered;
}

/** Hears of whatever may change that, in the shape `useSyncExternalStore` reads. */
export function followSight(listener: () => void): () => void {
  const stops = [
    device.appState.onChange(listener),
    subscribeToLock(listener),
    callState.subscribe(listener),
  ];
  return () => stops.forEach((stop) => void stop());
}

export function isChatInSight(chatId: string): boolean {
  return globalState.currentChat === chatId && areScreensInSight();
}
