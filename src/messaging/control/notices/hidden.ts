/** A call keeps a hidden app connected, and to a connected app the server sends no pushes. */

import { isInCall } from "@/core/state/calls";
import { type TextKey, translateText } from "@/core/texts";
import { dbService } from "@/db";
import { device } from "@/device";
import { EPushTypes } from "@/wire/enums";

export const isHiddenInCall = () => isInCall() && device.appState.current() === "background";

interface News {
  account: string;
  chatId: string;
  words: TextKey;
}

/** Without a sound, since people talk. Unnamed: whether its sender may be named only the server knows. */
export async function notifyQuietly({ account: to, chatId, words }: News): Promise<void> {
  if (device.notifications.checkPermission() <= 0) return;
  const chat = await dbService.getConversationsbyId(chatId, to);
  const push = {
    type: EPushTypes.Message,
    to,
    chatId,
    title: "",
    pushToken: chat?.pushId ?? "",
  };
  await device.notifications.show("Yarvo", translateText(words), { push, isQuiet: true });
}
