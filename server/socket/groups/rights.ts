/** Who may do what in a group. */
import { EGroupTypes, EMsgTypes, WHOCANPOSTINGROUP } from "@/wire/enums";
import { hasTrait, type TypeWith, typesWith } from "@/wire/messageTypes";
import { refuse } from "../../refusal";
import type { Store } from "../../store";
import type { Group, GroupMember } from "../../store/groups";
import type { Hub } from "../hub";

/** A group, and the place that an account has in it. */
export interface Seat {
  group: Group;
  members: readonly GroupMember[];
  /** Null for a stranger. */
  own: GroupMember | null;
}

export const hasJoined = (member: GroupMember | null | undefined) => member?.standing === "joined";

/** Whether the member takes up a place, and may see the group as it is. */
export const isInside = (member: GroupMember | null | undefined) =>
  hasJoined(member) || member?.standing === "invited";

/** Whether he is in the group, was asked to be, or has been. It stays on his phone until he deletes it. */
export const keepsGroup = ({ standing }: GroupMember) =>
  standing !== "none" && standing !== "deleted";

/** Whether he was in the group, and has left it or was put out. */
export const hasLeft = (member: GroupMember | null | undefined) =>
  member?.standing === "left" || member?.standing === "deleted";

/** Whether he has deleted the group, and doesn't ask to come back. */
export const hasForgotten = ({ standing, request }: GroupMember) =>
  standing === "deleted" && request !== "pending";

export const isAdmin = (member: GroupMember | null | undefined) =>
  hasJoined(member) && member?.isAdmin === true;

export const isAdminOf = ({ groups }: Store, id: string, account: string) =>
  isAdmin(groups.member(id, account));

export function seatIn({ store }: Hub, id: string, account: string): Seat | null {
  const group = store.groups.find(id);
  if (!group || group.isDeleted) return null;
  const members = store.groups.membersWith(id, account);
  return { group, members, own: members.find((member) => member.account === account) ?? null };
}

/** The same without the members, of whom each of somebody's groups may have hundreds. */
export function placeIn({ store }: Hub, id: string, account: string) {
  const group = store.groups.find(id);
  return group && !group.isDeleted ? { group, own: store.groups.member(id, account) } : null;
}

/** `known` has something to do with the group, or had. */
export type Right = "known" | "member" | "poster" | "admin";

const HOLDS: Record<Right, (seat: Seat) => boolean> = {
  known: ({ own }) => own !== null,
  member: ({ own }) => hasJoined(own),
  poster: ({ own, group: { details } }) =>
    details.whoCanPost === WHOCANPOSTINGROUP.ADMIN_ONLY ? isAdmin(own) : hasJoined(own),
  admin: ({ own }) => isAdmin(own),
};

export const holds = (seat: Seat, right: Right) => HOLDS[right](seat);

/** Refuses a group that doesn't exist in the same way, so that nobody learns which do. */
export function seatWith(hub: Hub, id: string, account: string, right: Right): Seat {
  const seat = seatIn(hub, id, account);
  return seat && holds(seat, right) ? seat : refuse("not_allowed");
}

/**
 * What a message about another one takes. One that brings new words takes the right to post. For any other, the app
 * doesn't ask the chat's `mayWrite`, which refuses all but the admins where only they post.
 */
const RIGHT_TO_AMEND: Record<TypeWith<"alike">, Right> = {
  [EMsgTypes.editMessage]: "poster",
  [EMsgTypes.reaction]: "member",
  [EMsgTypes.vemmoMeta]: "member",
};

/** These change nothing in the group, so they may go to some of its members only. */
export const SENDABLE_TO_SOME = [
  ...typesWith("content", "alike"),
  EMsgTypes.viewOnceOpened,
  EMsgTypes.waitingForDelivery,
] as const;

/** Notices that carry a new value, and set it as a `CONFIG_CHANGE` would. */
const ADMINS_NEWS = [
  EGroupTypes.GROUP_IMAGE,
  EGroupTypes.INVITE_USER_AS_ADMIN,
  EGroupTypes.REMOVE_ADMIN,
] as const;

/** What clients may write into a group. */
export const SENDABLE = [
  ...SENDABLE_TO_SOME,
  EMsgTypes.screenShot,
  EMsgTypes.screenRecording,
  EGroupTypes.ADD_USER,
  ...ADMINS_NEWS,
  EGroupTypes.REMOVE_USER,
] as const;
export type Sendable = (typeof SENDABLE)[number];

/** An admin who leaves also says that he is none any more. Once he has gone, the group knows that. */
export function isLateFarewell(hub: Hub, id: string, account: string, type: string): boolean {
  return type === EGroupTypes.REMOVE_ADMIN && hasLeft(seatIn(hub, id, account)?.own);
}

const isOneOf = (types: readonly string[], type: string) => types.includes(type);

/** Not for `REMOVE_USER`, which has a rule of its own. */
export function rightToSend(type: Sendable): Right {
  if (hasTrait(type, "alike")) return RIGHT_TO_AMEND[type];
  if (hasTrait(type, "content")) return "poster";
  return isOneOf(ADMINS_NEWS, type) ? "admin" : "member";
}

/**
 * What goes with a member's own messages. The notices of his screenshots stay, as do his reactions to what others wrote:
 * phones that have these already keep them.
 */
export const WRITTEN: readonly string[] = typesWith("content", "alike").filter(
  (type) => type !== EMsgTypes.reaction,
);

/** What goes when a group's messages are erased. */
export const GROUP_HISTORY: readonly string[] = [
  ...WRITTEN,
  EMsgTypes.reaction,
  EMsgTypes.screenRecording,
  EGroupTypes.SCREEN_SHOT,
];
