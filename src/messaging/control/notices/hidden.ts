/**
 * Notifications for an app that is connected without being looked at: beside another window, or hidden with a call or
 * something that it has to send. The server sends no pushes then.
 */
import { globalState } from "@/core/globalState";
import { isInCall } from "@/core/state/calls";
import { type TextKey, translateText } from "@/core/texts";
import { dbService } from "@/db";
import { device } from "@/device";
import { EPushTypes } from "@/wire/enums";
import { PUSH_WORDS } from "./words";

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

interface News {
  account: string;
  chatId: string;
  /** The kind of push that a closed phone would get. */
  type?: EPushTypes;
  words?: TextKey;
}

/** Makes no sound during a call. The sender stays unnamed, since only the server knows whether he may be named. */
export async function notifyOutside({
  account: to,
  chatId,
  type = EPushTypes.Message,
  words = PUSH_WORDS[type],
}: News): Promise<void> {
  if (device.notifications.checkPermission() <= 0) return;
  const chat = await dbService.getConversationsbyId(chatId, to);
  const push = { type, to, chatId, title: "", pushToken: chat?.pushId ?? "" };
  await device.notifications.show("Yarvo", translateText(words), { push, isQuiet: isInCall() });
}
