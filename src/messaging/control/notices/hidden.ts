/** A call keeps a hidden app connected, and to a connected app the server sends no pushes. */

import { isInCall } from "@/core/state/calls";
import { translateText } from "@/core/texts";
import { dbService } from "@/db";
import { device } from "@/device";
import { EMsgTypes, EPushTypes } from "@/wire/enums";

export const isHiddenInCall = () => isInCall() && device.appState.current() === "background";

interface News {
  account: string;
  chatId: string;
  type: string;
}

/** Without a sound, since people talk. Unnamed: whether its sender may be named only the server knows. */
export async function notifyQuietly({ account: to, chatId, type }: News): Promise<void> {
  if (device.notifications.checkPermission() <= 0) return;
  const chat = await dbService.getConversationsbyId(chatId, to);
  const push = {
    type: EPushTypes.Message,
    to,
    chatId,
    title: "",
    pushToken: chat?.pushId ?? "",
  };
  const words = type === EMsgTypes.reaction ? "PUSH_REACTION" : "NEW_MESSAGE_RECEIVED";
  await device.notifications.show("Yarvo", translateText(words), { push, isQuiet: true });
}
