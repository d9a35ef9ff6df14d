/** Adding, renaming and accepting the partner from inside the chat. */
import { apiService } from "@/api";
import { inBackground } from "@/core/debugLog";
import { navigationEmit, Screens } from "@/core/navigation";
import { emitLocalChatUpdate } from "@/messaging/chats/updates";
import { friendUpdatedSocketEmit, notASpam } from "@/messaging/control/friends/actions";
import { recordFrom } from "@/wire/json";
import { friendProfileFrom } from "@/wire/records/friend";
import type { ChatSession, ContactResult } from "./types";

/**
 * The mark is cleared before `notASpam` is awaited, so the views change at once and don't wait for
 * the answer. Both values are read before the first await and so come from one state.
 */
export async function acceptRequest(session: ChatSession): Promise<void> {
  const { chatId, otherUser } = session.get();
  session.set({ isSpamChat: false });
  await notASpam(chatId, otherUser.userNumber);
}

export function addToFriends(session: ChatSession): void {
  const { imHisFriend, userNumber, userAlias } = session.get().otherUser;
  navigationEmit({
    type: "navigate",
    routeName: Screens.searchByYarvoNumber,
    params: {
      isIamHisFriend: imHisFriend,
      prefilledNumber: userNumber,
      prefilledName: userAlias,
      callback: session.handleAddYarvoNumberCallback,
    },
  });
}

/** Saving the contact has accepted a waiting request already. */
async function announceFriendship(session: ChatSession): Promise<void> {
  // `setFriend` comes first: if it rejects, neither the local update nor the socket event goes
  // out, so nobody hears of a friendship that wasn't set.
  const { chatId, otherUser } = session.get();
  await apiService.setFriend({ chatId });
  emitLocalChatUpdate(chatId);
  friendUpdatedSocketEmit(chatId, otherUser.userNumber);
}

/**
 * A status other than the three below changes nothing.
 */
export function followContactResult(session: ChatSession, { status, data }: ContactResult): void {
  const { otherUser } = session.get();
  const given = friendProfileFrom(recordFrom(data));
  if (status === "search") {
    session.openSearch();
  } else if (status === "USER_UPDATE") {
    // Just these four fields are laid over the partner. The rest, such as the number, stays as the
    // session holds it.
    const { userName, isInMyContacts, isBlockedByFriend, isBlockedByMe } = given;
    const renamed = { userName, isInMyContacts, isBlockedByFriend, isBlockedByMe };
    session.setOtherUser({ ...otherUser, ...renamed });
  } else if (status === "OK" && given.userNumber === otherUser.userNumber) {
    // The numbers matched, so the whole profile may be replaced. An "OK" for somebody else must
    // not turn this chat's partner into that person.
    session.setOtherUser(given);
    inBackground("Announcing a new contact", announceFriendship(session));
  }
}
