/*
 * Opens the details of the other person with the chat state as it is at the call. `activeProfile`
 * is set first, so it is already true for whatever the navigation sets off.
 */
import { globalState } from "@/core/globalState";
import { navigationEmit, Screens } from "@/core/navigation";
import type { ChatSession } from "../session/types";

export function openDetails(session: ChatSession): void {
  const { otherUser, chat } = session.get();
  globalState.activeProfile = true;
  navigationEmit({
    type: "navigate",
    routeName: Screens.chatViewDetails,
    params: {
      otherUser,
      otherUserNumber: otherUser.userNumber,
      isFromChat: true,
      muteConvoData: { mutedAt: chat.mutedAt, mutedDuration: chat.mutedDuration },
      addFriendCallback: session.handleAddYarvoNumberCallback,
    },
  });
}
