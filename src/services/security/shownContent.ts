import { delay } from "@/core/deadline";
import { inBackground } from "@/core/debugLog";
import {
  appStore,
  removeAllToast,
  setCallLogs,
  setFilteredLogs,
  updateCallLogsCount,
  updateContacts,
  updateSpamCount,
  updateUnreadChatCount,
} from "@/core/store";
import { device } from "@/device";

/** As long as the slowest change of screens. */
const SCREEN_CHANGE_MS = 300;

/** Empties the lists, counts and notices that tell of an account, on screen and around the app. */
export function clearShownContent(): void {
  const emptied = [
    updateContacts([]),
    setCallLogs([]),
    setFilteredLogs([]),
    updateCallLogsCount({ count: 0 }),
    updateUnreadChatCount(0),
    updateSpamCount(0),
    removeAllToast(),
  ];
  for (const action of emptied) appStore.dispatch(action);
  inBackground("Clearing the notifications", device.notifications.clearPendingNotifcations());
  inBackground("Clearing the app's badge", device.notifications.setBadgeCount(0));
}

/** After a reset of the screens: the lock must not lift while the old ones are still drawn. */
export function screensReplaced(): Promise<void> {
  return delay(SCREEN_CHANGE_MS);
}
