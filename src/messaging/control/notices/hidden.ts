/**
 * Notifications for an app that is connected without being looked at: beside another window, or hidden with a call or
 * something that it has to send. The server sends no pushes then.
 */
import { globalState } from "@/core/globalState";
import { isInCall } from "@/core/state/calls";
import { type TextKey, translateText } from "@/core/texts";
import { dbService } from "@/db";
import { device } from "@/device";
import type { PushData } from "@/wire/push";

/** A person at a prompt or a picker that the app has opened is still there, unless he is in a call. */
function mayBeAway(): boolean {
  const { isTakingPermissions, isBrowsingGallery } = globalState;
  return isInCall() || !(isTakingPermissions || isBrowsingGallery);
}

export function isHidden(): boolean {
  return mayBeAway() && device.appState.current() === "background";
}

/** Beside the window in which somebody works, a banner is soon gone unseen. It is still better than nothing. */
export function isToldOutside(): boolean {
  const isBeside = !device.attention.isAhead() && device.notifications.checkPermission() > 0;
  return isHidden() || (isBeside && mayBeAway());
}

/**
 * Says what a push would say to a closed phone. It makes no sound during a call, and names nobody, since only the server knows
 * who may be named. `describe` is asked only where notifications are allowed.
 */
export async function notifyOutside(
  describe: () => PushData | Promise<PushData>,
  words: TextKey,
): Promise<void> {
  if (device.notifications.checkPermission() <= 0) return;
  const push = await describe();
  await device.notifications.show("Yarvo", translateText(words), { push, isQuiet: isInCall() });
}

/** What leads a tap to the chat. */
export async function wayToChat(to: string, chatId: string) {
  const chat = await dbService.getConversationsbyId(chatId, to);
  return { to, chatId, title: "", pushToken: chat?.pushId ?? "" };
}
