/*
 * Sets out the dialogs that open over home, from the menu to the tours, as rows that index.ts
 * spreads into the full modal table.
 */
import type { ModalTable } from "@/ui/shell/modals/modalRow";
import { lazyView } from "@/ui/shell/views/lazyView";

/**
 * The string after each import picks the export. TutorialVideosModal shares its module with the
 * TutorialVideos route, so that name is what tells the two views apart.
 */
export const homeModals = {
  MenuModal: {
    concealing: "shown",
    view: lazyView(() => import("@/ui/home/panels/MenuModal"), "MenuModal"),
    fade: true,
    clear: true,
    rank: "prompt",
  },
  SwitchModal: {
    concealing: "emptied",
    view: lazyView(() => import("@/ui/home/panels/SwitchModal"), "SwitchModal"),
    fade: true,
    clear: true,
    rank: "prompt",
  },
  WhatsNewModal: {
    concealing: "shown",
    view: lazyView(() => import("@/ui/home/tours/WhatsNewModal"), "WhatsNewModal"),
    fade: true,
  },
  WhatsNew2Modal: {
    concealing: "shown",
    view: lazyView(() => import("@/ui/home/tours/WhatsNew2Modal"), "WhatsNew2Modal"),
    fade: true,
    clear: true,
    rank: "prompt",
  },
  TutorialVideosModal: {
    concealing: "shown",
    view: lazyView(() => import("@/settings/help/TutorialVideos"), "TutorialVideosModal"),
    fade: true,
    clear: true,
    rank: "prompt",
  },
} satisfies Partial<ModalTable>;
