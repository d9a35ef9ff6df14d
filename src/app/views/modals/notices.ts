/*
 * Holds the rows for app-wide notices such as an update, maintenance or a slow connection.
 * index.ts spreads this table last, so a name that also stood in another room's table would take
 * its row from here.
 */
import type { ModalTable } from "@/ui/shell/modals/modalRow";
import { lazyView } from "@/ui/shell/views/lazyView";

/**
 * The key is the name a modal is opened by, and the string in `lazyView` is the name its module
 * exports; the two needn't agree. SlowInternetModal, for one, loads SlowInternetConnectionModal.
 * Renaming a component therefore means changing the string and not the key. UpdateScreen is also a
 * route in routes.ts, with the same component behind both.
 */
export const noticesModals = {
  UpdateScreen: {
    concealing: "shown",
    view: lazyView(() => import("../../notices/UpdateScreen"), "UpdateScreen"),
    insistent: true,
  },
  MaintenanceModal: {
    concealing: "shown",
    view: lazyView(() => import("../../notices/MaintenanceModal"), "MaintenanceModal"),
    fade: true,
    clear: true,
  },
  SlowInternetModal: {
    concealing: "shown",
    view: lazyView(
      () => import("../../notices/SlowInternetConnectionModal"),
      "SlowInternetConnectionModal",
    ),
    sheet: 0.35,
    rank: "viewer",
    doneText: "CLOSE",
    close: "callBack",
  },
  BackedupDbModal: {
    concealing: "shown",
    view: lazyView(() => import("../../notices/BackedupDbModal"), "BackedupDbModal"),
    sheet: 0.4,
    rank: "viewer",
    doneText: "CLOSE",
    close: "callBack",
  },
  OfflineLockInfoMdoal: {
    concealing: "shown",
    view: lazyView(() => import("../../notices/OfflineLockedInfoModal"), "OfflineLockedInfoModal"),
    sheet: 0.4,
    rank: "viewer",
    close: "callBack",
  },
  DecoyPinDisableModal: {
    concealing: "refused",
    view: lazyView(() => import("../../notices/DecoyPinDisableModal"), "DecoyPinDisableModal"),
    clear: true,
    rank: "prompt",
  },
  AccessIDReminderModal: {
    concealing: "refused",
    view: lazyView(() => import("../../notices/AccessIDReminderModal"), "AccessIDReminderModal"),
    fade: true,
    clear: true,
  },
  DoNotDisturbModal: {
    concealing: "shown",
    view: lazyView(() => import("../../notices/DoNotDisturbModal"), "DoNotDisturbModal"),
    fade: true,
    clear: true,
  },
  vemmoAuthModal: {
    concealing: "emptied",
    view: lazyView(() => import("../../notices/VemmoAuthModal"), "VemmoAuthModal"),
    sheet: 0.45,
    rank: "prompt",
    doneText: "CANCEL",
    close: "onClose",
  },
} satisfies Partial<ModalTable>;
