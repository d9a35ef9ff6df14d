/*
 * Holds the rows of the modals for adding, inviting, picking, renaming and reporting contacts. Two
 * of them, AddFriendModal and AddFriendOptions, take different exports of the same module, so a
 * change there can touch both.
 */
import type { ModalTable } from "@/ui/shell/modals/modalRow";
import { lazyView } from "@/ui/shell/views/lazyView";

/**
 * ContactsListForCall has a rank of its own for use during a call, whereas AddFriendOptions gives
 * way to an active one.
 */
export const contactsModals = {
  UserDetailModal: {
    concealing: "refused",
    view: lazyView(() => import("@/contacts/rename/UserDetailModal"), "UserDetailModal"),
  },
  ReqMsgPopup: {
    concealing: "refused",
    view: lazyView(() => import("@/contacts/invite/ReqMsgPopup"), "ReqMsgPopup"),
    fade: true,
    clear: true,
    doneText: "CANCEL",
    close: "closeModalCallback",
    // Works from the properties of the showing: with isFromQrScreen set the popup becomes a sheet
    // of 0.4, otherwise the empty object leaves the row as it stands.
    adapt: ({ isFromQrScreen }) => (isFromQrScreen ? { sheet: 0.4 } : {}),
  },
  AddFriendModal: {
    concealing: "shown",
    view: lazyView(() => import("@/contacts/add/AddFriendOptions"), "AddFriendModal"),
    sheet: 0.25,
    rank: "prompt",
    hideCloseButton: true,
    close: "callBack",
  },
  AddFriendOptions: {
    concealing: "shown",
    view: lazyView(() => import("@/contacts/add/AddFriendOptions"), "AddFriendOptions"),
    sheet: 0.4,
    frosted: true,
    rank: "prompt",
    hideCloseButton: true,
    yieldToActiveCall: true,
    close: "callBack",
  },
  ContactsListForCall: {
    concealing: "refused",
    view: lazyView(
      () => import("@/contacts/picker/ContactListForFriends"),
      "ContactListForFriends",
    ),
    rank: "duringCall",
  },
  ReportUser: {
    concealing: "refused",
    view: lazyView(() => import("@/contacts/report/ReportUser"), "ReportUser"),
  },
  MessageReportModal: {
    concealing: "refused",
    view: lazyView(() => import("@/contacts/report/MessageReportModal"), "MessageReportModal"),
    sheet: 0.3,
    rank: "prompt",
    hideCloseButton: true,
    close: "callBack",
  },
  numberCardModal: {
    concealing: "refused",
    view: lazyView(() => import("@/contacts/qr/NumberCardModal"), "NumberCardModal"),
    close: "callBack",
  },
} satisfies Partial<ModalTable>;
