/** What a group's chat knows beyond what every chat does. */
import { globalState } from "@/core/globalState";
import type { GroupChatScreenParams } from "@/services/chat/routes";
import type { GroupPeer } from "@/ui/chat/session/peer";
import { type ChatState, initialState } from "@/ui/chat/session/state";
import type { ChatSession } from "@/ui/chat/session/types";

export interface GroupState extends ChatState {
  peer: GroupPeer;
  /** Some message on this phone is still to disappear, so nothing may be captured. */
  hasFading: boolean;
  isShowingNotes: boolean;
  /** The group's link has just led here, and nothing has been asked yet. */
  cameByLink: boolean;
}

export type GroupSession = ChatSession<GroupState>;

export function initialGroupState(params: GroupChatScreenParams): GroupState {
  const {
    groupDetail,
    hasOlder = false,
    chatBackground = globalState.currentWallpaper,
    isFromInviteLink: cameByLink = false,
    ...first
  } = params;
  const { chatId } = groupDetail;
  const opening = { ...first, chatId, chat: groupDetail, hasOlder, chatBackground };
  return {
    ...initialState({ ...opening, peer: { kind: "group" } }),
    hasFading: false,
    isShowingNotes: false,
    cameByLink,
  };
}
