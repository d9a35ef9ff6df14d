/*
 * Opens the partner's profile from the chat, and passes what the profile hands back to the session
 * as a contact result.
 */
import { globalState } from "@/core/globalState";
import { showProfile } from "@/services/contacts/showProfile";
import { handleAddYarvoNumberCallback } from "../contact";
import type { PairSession } from "../state";

export function openDetails(session: PairSession): void {
  const { person } = session.get().peer;
  // `PartnerTitle` lowers it when the chat has the focus again.
  globalState.activeProfile = true;
  showProfile({
    otherUser: person,
    otherUserNumber: person.userNumber,
    isFromChat: true,
    addFriendCallback: (result) => handleAddYarvoNumberCallback(session, result),
  });
}
