/** What becomes of an account's groups when it wipes its chats, or is closed. */
import { OWN_MESSAGES } from "@/wire/socket/groups";
import { inStretches, type Steps } from "../../steps";
import type { GroupMember } from "../../store/groups";
import type { Hub } from "../hub";
import type { Draft } from "../messages/messages";
import { writtenOf } from "../messages/moments";
import type { Sender } from "../post/gate";
import { eraseForEveryone } from "./erasing";
import { recordAbout } from "./groupPost";
import { partForGood } from "./members";
import { hasForgotten, hasJoined, type Seat, seatIn } from "./rights";

/** What the account wrote up to then goes from every member's phone, as it does from its friends'. */
function eraseWritten(hub: Hub, from: Sender, seat: Seat, upTo: number): void {
  const message = { ...recordAbout(hub, from.account, OWN_MESSAGES), time: String(upTo) };
  eraseForEveryone(hub, from, seat, { messageId: OWN_MESSAGES, message });
}

/** Leaves the group, unless the account joined it or was invited after `upTo`. */
function leave(hub: Hub, from: Sender, { group }: Seat, own: GroupMember, upTo: number): void {
  if (hasForgotten(own) || Math.max(own.joinedAt, own.invitedAt) > upTo) return;
  partForGood(hub, from, group, own);
}

/**
 * Takes the account out of every group that it was in by then, and erases what it wrote in those
 * that are concerned.
 */
function leaveGroups(
  hub: Hub,
  from: Sender,
  upTo: number,
  isConcerned: (member: GroupMember) => boolean,
): Steps {
  const { account } = from;
  return inStretches(hub.store.groups.idsOf(account), (id) => {
    const seat = seatIn(hub, id, account);
    if (!seat?.own) return;
    if (isConcerned(seat.own)) eraseWritten(hub, from, seat, upTo);
    leave(hub, from, seat, seat.own, upTo);
  });
}

/**
 * Whoever has closed his account is in no group, and nothing of his is in those that he left before. A second
 * try goes on where the first has failed.
 */
export function leaveOnClosing(hub: Hub, from: Sender, closedAt: number): Steps {
  const isConcerned = ({ joinedAt, erasedUpTo }: GroupMember) =>
    joinedAt > 0 && erasedUpTo < closedAt;
  return leaveGroups(hub, from, Date.now(), isConcerned);
}

/** The reversed PIN. The calling phone is told as well: it may have had the list of its groups before this came. */
export function leaveEverything(hub: Hub, from: Sender, message: Draft): Steps {
  const upTo = writtenOf(message);
  const isConcerned = (member: GroupMember) => hasJoined(member) && member.joinedAt <= upTo;
  return leaveGroups(hub, { ...from, udid: "" }, upTo, isConcerned);
}
