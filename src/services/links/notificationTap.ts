/*
 * Copies the token and chat id of a stored, tapped push into global state.
 */
import { globalState } from "@/core/globalState";
import { prefs } from "@/core/prefs";
import { textFrom } from "@/wire/fields";
import { isRecord, parseJson, recordFrom } from "@/wire/json";

/** Notes where a tapped notification leads. */
export function checkIfNotificationOpened(): void {
  const stored = prefs.onNotificationOpenedApp.get();
  if (!stored) return;
  const push = parseJson(stored);
  // Text that holds no record is removed, so later calls don't parse it again. A readable push
  // stays stored.
  if (!isRecord(push)) {
    prefs.onNotificationOpenedApp.remove();
    return;
  }

  const { pushToken, chatId } = recordFrom(push.data);
  if (!push.messageId) return;
  globalState.setPushId = textFrom(pushToken) || null;
  globalState.tappedChatId = textFrom(chatId);
}
