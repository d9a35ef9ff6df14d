/*
 * Holds the two dialogs that belong to settings and device linking, for index.ts to spread into
 * the full modal table.
 */
import type { ModalTable } from "@/ui/shell/modals/modalRow";
import { lazyView } from "@/ui/shell/views/lazyView";

/**
 * `close` is spelled callBack in one row and callback in the other. These are different strings,
 * so keep each as it stands when copying a row.
 */
export const settingsModals = {
  NotificationSoundsModal: {
    concealing: "shown",
    view: lazyView(
      () => import("@/settings/notifications/NotificationSounds"),
      "NotificationSoundsModal",
    ),
    rank: "subPage",
    close: "callBack",
  },
  LinkDeviceLearnMoreModal: {
    concealing: "refused",
    view: lazyView(
      () => import("@/devicelink/screens/LinkDeviceLearnMoreModal"),
      "LinkDeviceLearnMoreModal",
    ),
    sheet: 0.7,
    rank: "viewer",
    doneText: "CLOSE",
    close: "callback",
  },
} satisfies Partial<ModalTable>;
