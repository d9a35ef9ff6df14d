import { whenTappedChatMayShow } from "@/account/lock/tappedChat";
import { currentUserNumber } from "@/core/account";
import { inBackground } from "@/core/debugLog";
import { noteTap } from "@/core/state/chatInFront";
import { device } from "@/device";
import { textFrom } from "@/wire/fields";
import { recordFrom } from "@/wire/json";
import { holdSplash } from "../firstScreen";

/** That of a missed call may have no token, and leads nowhere. */
async function note(): Promise<boolean> {
  const { to, chatId, pushToken } = recordFrom(await device.notifications.peekTapped());
  if (!chatId || !pushToken || to !== currentUserNumber()) return false;
  noteTap(textFrom(pushToken), textFrom(chatId));
  return true;
}

let noted: Promise<boolean> | undefined;

/**
 * Notes where the tapped notification leads that has started the app, and tells whether there is one. The lock may lift
 * ahead of the engines, which take the tap. One look does for the run: by a later one the tap may have been followed.
 */
export function noteStartingTap(): Promise<boolean> {
  noted ??= note();
  return noted;
}

/** The chat needs the engines. The splash stays until it is drawn, in place of a list that nobody has asked for. */
export function showTappedChatFirst(): void {
  inBackground("Showing the tapped chat", holdSplash(whenTappedChatMayShow()));
}
