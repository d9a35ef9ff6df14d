import { currentUserNumber } from "@/core/account";
import { WHOCANPOSTINGROUP } from "@/wire/enums";
import { type ChatDetails, usersOf } from "@/wire/records/conversation";

export type GroupStanding =
  | "admin"
  | "member"
  /** An admin wants him in, and he hasn't answered. */
  | "invited"
  /** He has asked to join. */
  | "asking"
  /** By himself or by an admin's will, who may also have taken his invitation back; or he declined it. */
  | "left"
  /** An admin has said no to his request. */
  | "refused"
  /** He knows the group by its link. */
  | "visitor";

type Lists = Pick<
  ChatDetails,
  | "admin"
  | "chatContainIDs"
  | "leftUsers"
  | "pendingRequests"
  | "rejectedRequests"
  | "rejectedUsers"
  | "removedRequests"
  | "users"
>;

/** What somebody is to a group. The first that fits, since the lists overlap. */
export function groupStanding(group: Lists, userNumber = currentUserNumber()): GroupStanding {
  const isIn = (list: readonly string[]) => list.includes(userNumber);
  if (isIn(group.chatContainIDs)) return isIn(group.admin) ? "admin" : "member";
  if (isIn(group.pendingRequests)) return "asking";
  if ([group.leftUsers, group.removedRequests, group.rejectedUsers].some(isIn)) return "left";
  if (isIn(usersOf(group))) return "invited";
  return isIn(group.rejectedRequests) ? "refused" : "visitor";
}

/** Whether somebody knows the group by its link alone, and loses it with his request. */
export function hasOnlyAsked(group: Lists, userNumber = currentUserNumber()): boolean {
  const standing = groupStanding({ ...group, pendingRequests: [] }, userNumber);
  return standing === "visitor" || standing === "refused";
}

/** How many people wait for this admin to let them in. None do for anybody else. */
export const countAsking = (group: Lists, userNumber = currentUserNumber()) =>
  groupStanding(group, userNumber) === "admin" ? group.pendingRequests.length : 0;

/** Whoever is the only member is an admin: a phone that has just joined doesn't know the others yet. */
export function isAloneIn(group: Lists, userNumber = currentUserNumber()): boolean {
  return (
    group.admin.includes(userNumber) &&
    group.chatContainIDs.every((member) => member === userNumber)
  );
}

/**
 * Whether others are invited, or ask to join, and nobody is in yet, so that none of them would get what is written
 * there.
 */
export function awaitsFirst(group: Lists, userNumber = currentUserNumber()): boolean {
  const isComing = (other: string) => groupStanding(group, other) === "invited";
  return (
    isAloneIn(group, userNumber) &&
    (group.pendingRequests.length > 0 || usersOf(group).some(isComing))
  );
}

export function mayWriteIn(group: ChatDetails, standing = groupStanding(group)): boolean {
  const isForAll = group.whoCanPost === WHOCANPOSTINGROUP.EVERYONE;
  return standing === "admin" || (standing === "member" && isForAll);
}
