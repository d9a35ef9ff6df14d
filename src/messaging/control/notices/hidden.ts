/** A call keeps a hidden app connected, what it has to send connects it, and then the server sends no pushes. */
import { globalState } from "@/core/globalState";
import { isInCall } from "@/core/state/calls";
import { type TextKey, translateText } from "@/core/texts";
import { dbService } from "@/db";
import { device } from "@/device";
import { EPushTypes } from "@/wire/enums";

/** Whoever is at a prompt or a picker that the app has opened is still there, unless he talks. */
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

/** Without a sound while people talk. Unnamed: whether its sender may be named only the server knows. */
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
