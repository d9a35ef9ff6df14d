/** Adding, renaming, blocking and accepting the partner from inside the chat. */
import { apiService } from "@/api";
import { openAddByNumber } from "@/contacts/add/ways";
import { inBackground } from "@/core/debugLog";
import { dbService } from "@/db";
import { friendUpdatedSocketEmit, notASpam } from "@/messaging/control/friends/actions";
import { toggleBlock } from "@/services/contacts/blocking";
import { recordFrom } from "@/wire/json";
import { type FriendProfile, friendProfileFrom } from "@/wire/records/friend";
import type { PairSession } from "./state";

/** What the screens that add, rename or show the partner hand back. */
export interface ContactResult {
  status: string;
  data?: unknown;
}

/**
 * The partner is replaced only when the numbers match, so a record about anybody else leaves the
 * session as it is. What `peer` holds besides the person is kept.
 */
function setPartner(session: PairSession, person: FriendProfile): void {
  const { peer } = session.get();
  if (person.userNumber === peer.person.userNumber) session.set({ peer: { ...peer, person } });
}

/** Asks first. */
export async function blockContact(session: PairSession, thenLeave = false): Promise<void> {
  // Without a person in the answer nothing is changed and the chat isn't left, even when
  // `thenLeave` is set.
  const changed = await toggleBlock(session.get().peer.person);
  if (!changed) return;
  setPartner(session, changed);
  if (thenLeave) session.leave();
}

/** Not of somebody who is blocked: to look into his chat isn't to want him back. */
export async function acceptRequest(session: PairSession): Promise<void> {
  const { chatId, me, peer } = session.get();
  const { userNumber } = peer.person;
  if (dbService.getFriendInPreferences(userNumber, me)?.isBlockedByMe) return;
  // Set before the wait, so the session stops showing a request while `notASpam` is still running.
  session.set({ isSpamChat: false });
  await notASpam(chatId, userNumber);
}

export function addToFriends(session: PairSession): void {
  const { imHisFriend, userNumber, userAlias } = session.get().peer.person;
  openAddByNumber({
    isIamHisFriend: imHisFriend,
    prefilledNumber: userNumber,
    prefilledName: userAlias,
    callback: (result) => handleAddYarvoNumberCallback(session, result),
  });
}

/** Saving the contact has accepted a waiting request already. */
async function announceFriendship(session: PairSession): Promise<void> {
  // Read once before the wait, so that both calls below speak of the same chat and the same
  // partner.
  const { chatId, peer } = session.get();
  await apiService.setFriend({ chatId });
  // Comes after `setFriend` has resolved: if that call rejects, nothing is emitted.
  friendUpdatedSocketEmit(chatId, peer.person.userNumber);
}

/**
 * Sorts by `status` what the add screen and the profile hand back. "search" opens the search,
 * "USER_UPDATE" merges a few fields into the partner, and "OK" takes the whole person, provided
 * that the number is still the partner's. Any other status changes nothing.
 */
export function handleAddYarvoNumberCallback(
  session: PairSession,
  { status, data }: ContactResult,
): void {
  const { peer } = session.get();
  const given = friendProfileFrom(recordFrom(data));
  if (status === "search") {
    session.openSearch();
  } else if (status === "USER_UPDATE") {
    const { userName, isInMyContacts, isBlockedByFriend, isBlockedByMe } = given;
    const renamed = { userName, isInMyContacts, isBlockedByFriend, isBlockedByMe };
    // The number comes from the partner already held, so the check in `setPartner` passes whatever
    // number the result carries.
    setPartner(session, { ...peer.person, ...renamed });
  } else if (status === "OK" && given.userNumber === peer.person.userNumber) {
    setPartner(session, given);
    // The session has the new contact before this starts, so the header needn't wait for the
    // server.
    inBackground("Announcing a new contact", announceFriendship(session));
  }
}
