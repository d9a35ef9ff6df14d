/** The ways in that several places of the home screen offer. */
import { askModal, EAllModals, emitModalData } from "@/core/modals";
import { openSitePage } from "@/services/links/sitePages";

export function showAddFriendOptions(): void {
  void askModal("AddFriendOptions", "callBack", {});
}

export function showCreateGroup(): void {
  emitModalData(EAllModals.CreateGroupModal, true, { isNewGroup: true });
}

export function openFaq(): void {
  openSitePage("faq");
}
