/**
 * Notifications for a hidden app that is connected, by a call or by something that it has to send.
 * The server sends no pushes then.
 */
import { globalState } from "@/core/globalState";
import { isInCall } from "@/core/state/calls";
import { type TextKey, translateText } from "@/core/texts";
import { dbService } from "@/db";
import { device } from "@/device";
import { EPushTypes } from "@/wire/enums";

/** A person at a prompt or a picker that the app has opened is still there, unless he is in a call. */
export function isHidden(): boolean {
  const { isTakingPermissions, isBrowsingGallery } = globalState;
  const isAway = isInCall() || !(isTakingPermissions || isBrowsingGallery);
  return isAway && device.appState.current() === "background";
}

interface News {
  account: string;
  chatId: string;
  words: TextKey;
}

/** Makes no sound during a call. The sender stays unnamed, since only the server knows whether he may be named. */
export async function notifyOutside({ account: to, chatId, words }: News): Promise<void> {
  if (device.notifications.checkPermission() <= 0) return;
  const chat = await dbService.getConversationsbyId(chatId, to);
  const push = {
    type: EPushTypes.Message,
    to,
    chatId,
    title: "",
    pushToken: chat?.pushId ?? "",
  };
  await device.notifications.show("Yarvo", translateText(words), { push, isQuiet: isInCall() });
}
