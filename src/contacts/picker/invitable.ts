/** Who can be asked into a group. */
import { ECALLSTATES } from "@/wire/enums";
import { type ChatDetails, usersOf } from "@/wire/records/conversation";
import type { FriendProfile } from "@/wire/records/friend";

type Person = Pick<
  FriendProfile,
  "userNumber" | "allowGroupsInvitation" | "imHisFriend" | "isBlockedByFriend" | "isBlockedByMe"
>;

export type Refusal = "blockedByMe" | "blocked" | "refuses" | "contactsOnly" | "member";

/** Somebody who went, or whose invitation was taken back, can be asked again. */
function isStillIn(group: ChatDetails, userNumber: string): boolean {
  const isIn = (list: readonly string[]) => list.includes(userNumber);
  if (isIn(group.chatContainIDs)) return true;
  if (isIn(group.leftUsers) || isIn(group.removedRequests)) return false;
  return isIn(usersOf(group)) || isIn(group.rejectedUsers);
}

/** Null for whoever can be invited. */
export function refusalToJoin(person: Person, group?: ChatDetails): Refusal | null {
  if (group && isStillIn(group, person.userNumber)) return "member";
  if (person.isBlockedByMe) return "blockedByMe";
  if (person.isBlockedByFriend) return "blocked";
  if (person.allowGroupsInvitation === ECALLSTATES.DISABLED) return "refuses";
  const takesContacts = person.allowGroupsInvitation === ECALLSTATES.FRIENDS;
  return takesContacts && !person.imHisFriend ? "contactsOnly" : null;
}
