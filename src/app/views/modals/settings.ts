import type { ModalTable } from "@/ui/shell/modals/modalRow";
import { notAvailable } from "@/ui/shell/views/NotAvailable";

export const settingsModals = {
  NotificationSoundsModal: { concealing: "refused", view: notAvailable, rank: "subPage" },
  LinkDeviceLearnMoreModal: {
    concealing: "refused",
    view: notAvailable,
    sheet: 0.7,
    rank: "viewer",
    doneText: "CLOSE",
    close: "callback",
  },
  vemmoAuthModal: {
    concealing: "refused",
    view: notAvailable,
    sheet: 0.45,
    rank: "prompt",
    doneText: "CANCEL",
    close: "onClose",
  },
} satisfies Partial<ModalTable>;
