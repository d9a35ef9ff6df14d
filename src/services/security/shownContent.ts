import { delay } from "@/core/async/deadline";
import { inBackground } from "@/core/debugLog";
import { globalState } from "@/core/globalState";
import { appStore, removeAllToast } from "@/core/store";
import { EMPTY_ACCOUNT_CONTENT } from "@/core/store/concealment";
import { device } from "@/device";
import { silencePushes } from "../push/registration";

/** As long as the slowest change of screens. */
const SCREEN_CHANGE_MS = 300;

/** Empties the lists, counts and notices that tell of an account, on screen and around the app. */
export function clearShownContent(): void {
  for (const action of [...EMPTY_ACCOUNT_CONTENT, removeAllToast()]) appStore.dispatch(action);
  globalState.spamMessages = [];
  globalState.totalChats = [];
  inBackground("Silencing the pushes", silencePushes());
  inBackground("Clearing the notifications", device.notifications.clearPendingNotifcations());
  inBackground("Clearing the app's badge", device.notifications.setBadgeCount(0));
}

/** After a reset of the screens: the lock must not lift while the old ones are still drawn. */
export function screensReplaced(): Promise<void> {
  return delay(SCREEN_CHANGE_MS);
}
