/** The ways to a group's screens. Each reads the group itself, so its id is enough. */
import { emitModalData } from "@/core/modals";
import { navigationEmit, Screens } from "@/core/navigation";
import type { ChatDetails } from "@/wire/records/conversation";

export interface GroupParams {
  groupId: string;
}

declare module "@/core/navigation" {
  interface RouteParams {
    /** `onSearch` opens the search of the chat behind it. */
    groupDetailModal: GroupParams & { onSearch?(): void };
    groupLink: GroupParams;
    groupPendingRequests: GroupParams;
    GroupQrCode: GroupParams;
  }
}

declare module "@/core/modals" {
  interface ModalProps {
    /** With a group, its admin invites more people to it. */
    CreateGroupModal: { isNewGroup?: boolean; groupId?: string };
  }
}

type GroupRoute = "groupLink" | "GroupPendingRequests" | "GroupQrCode";

export function openGroupScreen(route: GroupRoute, groupId: string): void {
  navigationEmit({ type: "navigate", routeName: Screens[route], params: { groupId } });
}

export function openGroupDetails(groupId: string, onSearch?: () => void): void {
  navigationEmit({
    type: "navigate",
    routeName: Screens.groupDetailModal,
    params: { groupId, ...(onSearch && { onSearch }) },
  });
}

export function openGroupLooks({ chatId, groupName }: ChatDetails): void {
  const params = { chatId, otherUser: { userName: groupName } };
  navigationEmit({ type: "navigate", routeName: Screens.SelectWallpaper, params });
}

export function openMemberPicker(groupId: string): void {
  emitModalData("CreateGroupModal", true, { groupId });
}
