/** What a member is shown as, and what may be done about him. */
import type { TextKey } from "@/core/texts";
import { groupStanding } from "@/groups/standing";
import { type ChatDetails, usersOf } from "@/wire/records/conversation";

export type MemberOption =
  | "VIEW_PROFILE"
  | "SHARE_CONTACT"
  | "ADD_AS_ADMIN"
  | "REMOVE_AS_ADMIN"
  | "REMOVE_FROM_GROUP"
  | "CANCEL_INVITATION"
  | "BLOCK";

/** Nothing for a plain member. Only admins see whom they have asked to join them. */
export function memberStatus(
  group: ChatDetails,
  viewer: string,
  userNumber: string,
): TextKey | undefined {
  const isIn = (list: readonly string[]) => list.includes(userNumber);
  if (isIn(group.invitedAdmins) && group.admin.includes(viewer))
    return "INVITED_ADMIN_TO_BECOME_ADMIN";
  if (isIn(group.admin)) return "ADMIN";
  if (isIn(group.chatContainIDs)) return undefined;
  if (isIn(group.leftUsers)) return "LEFT_THIS_GROUP";
  return isIn(group.rejectedUsers) ? "REJECTED_THIS_GROUP" : "PENDING_REQUEST";
}

/** Everybody who is in it or was asked, but for those who went. */
export function listedMembers(group: ChatDetails): string[] {
  const gone = [...group.leftUsers, ...group.removedRequests];
  const listed = new Set([...usersOf(group), ...group.rejectedUsers]);
  return [...listed].filter((user) => group.chatContainIDs.includes(user) || !gone.includes(user));
}

function adminOptions(group: ChatDetails, userNumber: string): MemberOption[] {
  const isIn = (list: readonly string[]) => list.includes(userNumber);
  const isMember = isIn(group.chatContainIDs);
  // The member may leave while the sheet about him is open.
  if (!isMember && isIn(group.leftUsers)) return [];
  if (!isMember && isIn(usersOf(group))) return ["CANCEL_INVITATION"];
  const isAdmin = isMember && isIn(group.admin);
  const isFounder = isAdmin && group.creator === userNumber;
  const mayRise = isMember && !isAdmin && !isIn(group.invitedAdmins);
  return [
    ...(mayRise ? (["ADD_AS_ADMIN"] as const) : []),
    ...(isAdmin && !isFounder ? (["REMOVE_AS_ADMIN"] as const) : []),
    ...(isFounder ? [] : (["REMOVE_FROM_GROUP"] as const)),
  ];
}

/** What `viewer` can do about another. */
export function memberOptions(
  group: ChatDetails,
  viewer: string,
  userNumber: string,
): MemberOption[] {
  return [
    "VIEW_PROFILE",
    "SHARE_CONTACT",
    ...(groupStanding(group, viewer) === "admin" ? adminOptions(group, userNumber) : []),
    "BLOCK",
  ];
}
