import { device } from "@/device";
import { currentUserNumber } from "../account";
import { mayShowChats } from "../appLock";
import { allOf } from "../events";
import { watchSight } from "../sight";
import { callState } from "../state/calls";
import { chatInFront } from "../state/chatInFront";

/** The app is in front, and neither a lock nor a call's own window covers it. */
export function areScreensClear(): boolean {
  const isCovered = callState.get().isCallLayerVisible || !mayShowChats();
  return device.appState.current() === "active" && device.attention.isAhead() && !isCovered;
}

/** Somebody reads the screens: they are clear, and he is at the phone. */
export const areScreensInSight = () => device.attention.current() && areScreensClear();

/** Hears of whatever may put the screens in or out of sight, in the shape `useSyncExternalStore` reads. */
export function followSight(listener: () => void): () => void {
  return allOf(
    watchSight(listener),
    device.attention.onChange(listener),
    callState.subscribe(listener),
  );
}

/** What comes while another screen, such as the partner's profile, lies over the chat hasn't been read. */
export function isChatInSight(chatId: string, account = currentUserNumber()): boolean {
  const isInFront = chatInFront.get() === chatId && account === currentUserNumber();
  return isInFront && areScreensInSight();
}
