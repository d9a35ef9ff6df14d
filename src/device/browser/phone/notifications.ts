import type { Notifications } from "../../types";

const STATES = { default: -1, denied: 0, granted: 1 } as const;
const isOffered = () => "Notification" in globalThis;

export const notifications: Notifications = {
  checkPermission: () => (isOffered() ? STATES[Notification.permission] : 0),
  requestPermission: async () => (isOffered() ? STATES[await Notification.requestPermission()] : 0),
  getPushToken: async () => undefined,

  async clearPendingNotifcations() {
    const registration = await navigator.serviceWorker?.getRegistration();
    for (const shown of (await registration?.getNotifications?.()) ?? []) shown.close();
  },

  async setBadgeCount(count) {
    try {
      await navigator.setAppBadge?.(count);
    } catch (error) {
      // Some phones tie the badge to the permission for notifications.
      if (!(error instanceof DOMException && error.name === "NotAllowedError")) throw error;
    }
  },
};
