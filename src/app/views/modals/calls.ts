/*
 * Holds the rows of the two modals that belong to calls.
 */
import type { ModalTable } from "@/ui/shell/modals/modalRow";
import { lazyView } from "@/ui/shell/views/lazyView";

/**
 * AvailableMediaModal is the one row with overLock that has nothing to do with unlocking: sound
 * must stay selectable in a call while the app is locked.
 */
export const callsModals = {
  AvailableMediaModal: {
    concealing: "refused",
    view: lazyView(
      () => import("@/calls/screens/sound/AvailableMediaModal"),
      "AvailableMediaModal",
    ),
    sheet: 0.2,
    frosted: true,
    hideCloseButton: true,
    close: "onClose",
    overLock: true,
    rank: "overPrompts",
  },
  CallNotAnsweredModal: {
    concealing: "refused",
    view: lazyView(
      () => import("@/calls/screens/followUp/CallNotAnsweredModal"),
      "CallNotAnsweredModal",
    ),
    fade: true,
    close: "closeCallback",
    rank: "viewer",
  },
} satisfies Partial<ModalTable>;
