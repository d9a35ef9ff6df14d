import { globalState } from "@/core/globalState";
import { navigationEmit, Screens } from "@/core/navigation";
import { type ContactResult, handleAddYarvoNumberCallback } from "../contact";
import type { PairSession } from "../state";

export function openDetails(session: PairSession): void {
  const { peer, chat } = session.get();
  globalState.activeProfile = true;
  navigationEmit({
    type: "navigate",
    routeName: Screens.chatViewDetails,
    params: {
      otherUser: peer.person,
      otherUserNumber: peer.person.userNumber,
      isFromChat: true,
      muteConvoData: { mutedAt: chat.mutedAt, mutedDuration: chat.mutedDuration },
      addFriendCallback: (result: ContactResult) => handleAddYarvoNumberCallback(session, result),
    },
  });
}
