/*
 * Gives each group dialog its row: the code to load for it and how it is held on screen. The rows
 * are spread into one table in index.ts, where a later file's row would replace one of the same
 * name here.
 */
import type { ModalTable } from "@/ui/shell/modals/modalRow";
import { lazyView } from "@/ui/shell/views/lazyView";

/**
 * A row's import stands inside an arrow, so its code isn't fetched when this table is built.
 * `satisfies` checks the rows yet keeps their exact keys, and `Partial` lets this file hold just
 * its own share.
 */
export const groupsModals = {
  CreateGroupModal: {
    concealing: "emptied",
    view: lazyView(() => import("@/groups/screens/create/CreateGroupModal"), "CreateGroupModal"),
    yieldToActiveCall: true,
  },
  EditGroupProfileModal: {
    concealing: "refused",
    view: lazyView(
      () => import("@/groups/screens/details/EditGroupProfileModal"),
      "EditGroupProfileModal",
    ),
  },
  GroupDescriptionModal: {
    concealing: "refused",
    view: lazyView(
      () => import("@/groups/screens/details/GroupDescriptionModal"),
      "GroupDescriptionModal",
    ),
    close: "closeCallBack",
  },
  GroupMemberInfoModal: {
    concealing: "refused",
    view: lazyView(
      () => import("@/groups/screens/details/GroupMemberInfoModal"),
      "GroupMemberInfoModal",
    ),
    sheet: 0.5,
    rank: "prompt",
    hideCloseButton: true,
    close: "callBack",
  },
  groupOptionsModal: {
    concealing: "refused",
    view: lazyView(() => import("@/groups/screens/details/GroupOptionsModal"), "GroupOptionsModal"),
    sheet: 0.5,
    rank: "prompt",
    hideCloseButton: true,
    close: "callBack",
  },
  groupLinkShareModal: {
    concealing: "refused",
    view: lazyView(
      () => import("@/groups/screens/link/GroupLinkShareModal"),
      "GroupLinkShareModal",
    ),
    sheet: 0.5,
    close: "callBack",
  },
} satisfies Partial<ModalTable>;
