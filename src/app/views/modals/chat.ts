/*
 * Holds the rows of the modals opened from a chat, from sharing and reactions to the lock shown
 * while offline. The two sheets, ReactionModal and limitModal, rank as prompts and report their
 * closing through callBack.
 */
import type { ModalTable } from "@/ui/shell/modals/modalRow";
import { lazyView } from "@/ui/shell/views/lazyView";

/**
 * Keys must be spelled exactly as the events send them, including those that begin in lower case.
 * A name may stand in only one table of this folder, since a test compares the rows found with the
 * keys of the joined table.
 */
export const chatModals = {
  ShareMediaModal: {
    concealing: "emptied",
    view: lazyView(() => import("@/ui/chat/share/forward/ShareMediaModal"), "ShareMediaModal"),
  },
  ShareContactModal: {
    concealing: "refused",
    view: lazyView(() => import("@/ui/chat/share/cards/ShareContactModal"), "ShareContactModal"),
  },
  ReactionModal: {
    concealing: "refused",
    view: lazyView(() => import("@/ui/chat/details/ReactionModal"), "ReactionModal"),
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
    view: lazyView(() => import("@/ui/chat/details/GroupResendList"), "GroupResendList"),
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
    view: lazyView(() => import("@/groups/screens/chat/notes/NotesInfo"), "NotesInfo"),
    sheet: 0.4,
    rank: "prompt",
    close: "callBack",
  },
} satisfies Partial<ModalTable>;
