/** What admins set, and what members answer. Each can come twice, as a message and as an event. */
import { EGroupTypes } from "@/wire/enums";
import { userNumbersFrom } from "@/wire/fields";
import { refuse } from "../../refusal";
import type { Group, GroupMember } from "../../store/groups";
import { fileAt, urlOfFile } from "../../views/files";
import type { Hub } from "../hub";
import { unlessOverruled } from "../messages/moments";
import type { Sender } from "../post/gate";
import { adminsOf } from "./members";
import { hasJoined, isAdmin, type Seat } from "./rights";

/** Gives the address under which everybody finds the picture; empty without one. */
export function changePicture(
  hub: Hub,
  { account }: Sender,
  group: Group,
  { address, chosenAt }: { address: unknown; chosenAt: number | undefined },
): string {
  const current = group.details.picture;
  const file = address ? fileAt(hub.store, String(address)) : null;
  const isOwn = file?.kind === "groupPicture" && file.owner === account;
  // Any other address would have each member's phone call on a server of the sender's choice.
  if (address && !isOwn && file?.id !== current) refuse("not_allowed");
  if (file?.id !== current) {
    const times = group.details.chosenAt;
    const settledAt =
      unlessOverruled(chosenAt, times[EGroupTypes.GROUP_IMAGE]) ?? refuse("expired");
    hub.store.groups.setDetails(group, {
      picture: file?.id ?? null,
      chosenAt: { ...times, [EGroupTypes.GROUP_IMAGE]: settledAt },
    });
    hub.keptFiles.removePicture(group);
  }
  return file ? urlOfFile(hub, file) : "";
}

const memberOf = ({ members }: Seat, account: string): GroupMember => {
  const member = members.find((candidate) => candidate.account === account);
  return member && hasJoined(member) ? member : refuse("not_possible");
};

/**
 * An offer, its answer and the loss of an admin's rights: the latest word since he joined holds, and a phone that had
 * no answer says an earlier one again. Null for such a one.
 */
const rightsSettledAt = (
  { joinedAt, rightsChosenAt }: GroupMember,
  chosenAt: number | undefined,
): number | null => unlessOverruled(chosenAt, Math.max(joinedAt, rightsChosenAt));

export function inviteAsAdmin(
  { store }: Hub,
  seat: Seat,
  { account, chosenAt }: { account: string; chosenAt: number | undefined },
): string {
  const member = memberOf(seat, account);
  // He has said yes to an earlier offer, or to another admin's.
  if (isAdmin(member)) refuse("expired");
  const rightsChosenAt = rightsSettledAt(member, chosenAt) ?? refuse("expired");
  store.groups.setMember(seat.group.id, account, { isInvitedAdmin: true, rightsChosenAt });
  return account;
}

/** False when there is nothing to answer any more. */
export function answerAdminInvitation(
  { store }: Hub,
  { group, own }: Seat,
  { accepts, chosenAt }: { accepts: boolean; chosenAt: number | undefined },
): boolean {
  if (!own?.isInvitedAdmin) {
    if (accepts && !isAdmin(own)) refuse("not_allowed");
    return false;
  }
  const rightsChosenAt = rightsSettledAt(own, chosenAt) ?? refuse("expired");
  const place = { isAdmin: accepts, isInvitedAdmin: false, rightsChosenAt };
  store.groups.setMember(group.id, own.account, place);
  return true;
}

/**
 * Takes the right from one admin, or from those who aren't `left`: that list may be out of date, so
 * it never makes anybody an admin, and leaves whoever has become one since. The creator keeps his, and nobody can take
 * the last one away.
 */
export function changeAdmins(
  hub: Hub,
  { group, members, own }: Seat,
  {
    removed,
    left,
    chosenAt,
  }: { removed?: string | undefined; left?: unknown; chosenAt?: number | undefined },
): string[] {
  const remaining = userNumbersFrom(left);
  const isNamed = (admin: GroupMember) =>
    removed
      ? admin.account === removed
      : !remaining.includes(admin.account) && rightsSettledAt(admin, chosenAt) !== null;
  const isFree = ({ account }: GroupMember) =>
    account === own?.account || account !== group.creator;
  const admins = members.filter(isAdmin);
  const losers = admins.filter((admin) => isNamed(admin) && isFree(admin));
  if (removed === group.creator && losers.length === 0) refuse("not_allowed");
  if (losers.length === admins.length) refuse("not_possible");
  for (const loser of losers) {
    const rightsChosenAt = rightsSettledAt(loser, chosenAt) ?? refuse("expired");
    hub.store.groups.setMember(group.id, loser.account, { isAdmin: false, rightsChosenAt });
  }
  return adminsOf(hub, group);
}
