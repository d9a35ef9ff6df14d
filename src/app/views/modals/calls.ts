import type { ModalTable } from "@/ui/shell/modals/modalRow";
import { lazyView } from "@/ui/shell/views/lazyView";
import { notAvailable } from "@/ui/shell/views/NotAvailable";

export const callsModals = {
  AvailableMediaModal: {
    concealing: "refused",
    view: notAvailable,
    clear: true,
    overLock: true,
    rank: "overPrompts",
  },
  CallNotAnsweredModal: {
    concealing: "refused",
    view: lazyView(() => import("../../notices/CallNotAnsweredModal"), "CallNotAnsweredModal"),
    fade: true,
    clear: true,
    rank: "viewer",
  },
  DoNotDisturbModal: {
    concealing: "shown",
    view: lazyView(() => import("../../notices/DoNotDisturbModal"), "DoNotDisturbModal"),
    fade: true,
    clear: true,
  },
} satisfies Partial<ModalTable>;
