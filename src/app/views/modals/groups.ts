import type { ModalTable } from "@/ui/shell/modals/modalRow";
import { notAvailable } from "@/ui/shell/views/NotAvailable";

export const groupsModals = {
  CreateGroupModal: {
    concealing: "refused",
    view: notAvailable,
    yieldToActiveCall: true,
    selfClearsCallBanner: true,
  },
  EditGroupProfileModal: { concealing: "refused", view: notAvailable },
  GroupDescriptionModal: { concealing: "refused", view: notAvailable },
  GroupMemberInfoModal: {
    concealing: "refused",
    view: notAvailable,
    sheet: 0.5,
    rank: "prompt",
    hideCloseButton: true,
    close: "callBack",
  },
  groupOptionsModal: {
    concealing: "refused",
    view: notAvailable,
    sheet: 0.5,
    rank: "prompt",
    hideCloseButton: true,
    close: "callBack",
  },
  groupLinkShareModal: { concealing: "refused", view: notAvailable, sheet: 0.5, close: "callBack" },
} satisfies Partial<ModalTable>;
