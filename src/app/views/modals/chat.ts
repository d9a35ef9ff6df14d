import type { ModalTable } from "@/ui/shell/modals/modalRow";
import { lazyView } from "@/ui/shell/views/lazyView";
import { notAvailable } from "@/ui/shell/views/NotAvailable";

export const chatModals = {
  ShareMediaModal: {
    concealing: "refused",
    view: lazyView(() => import("@/ui/chat/share/forward/ShareMediaModal"), "ShareMediaModal"),
    selfClearsCallBanner: true,
  },
  ShareContactModal: {
    concealing: "refused",
    view: lazyView(() => import("@/ui/chat/share/cards/ShareContactModal"), "ShareContactModal"),
    selfClearsCallBanner: true,
  },
  ReactionModal: {
    concealing: "refused",
    view: lazyView(() => import("@/ui/chat/reactions/ReactionModal"), "ReactionModal"),
    sheet: 0.49,
    rank: "prompt",
    hideCloseButton: true,
    close: "callBack",
  },
  messageDetailModal: {
    concealing: "refused",
    view: lazyView(() => import("@/ui/chat/details/MessageDetailModal"), "MessageDetailModal"),
  },
  groupResendListModal: {
    concealing: "refused",
    view: lazyView(() => import("@/ui/chat/bubbles/resend/GroupResendList"), "GroupResendList"),
  },
  fileExpireModal: {
    concealing: "refused",
    view: lazyView(() => import("@/ui/chat/bubbles/resend/FileExpireModal"), "FileExpireModal"),
  },
  OfflineLock: {
    concealing: "refused",
    view: lazyView(() => import("@/ui/chat/pair/locks/OfflineLock"), "OfflineLock"),
    rank: "beneath",
  },
  limitModal: {
    concealing: "refused",
    view: notAvailable,
    sheet: 0.4,
    rank: "prompt",
    doneText: "CLOSE",
    close: "callBack",
  },
} satisfies Partial<ModalTable>;
