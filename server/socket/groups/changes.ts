/** What admins set, and what members answer. Each can come twice, as a message and as an event. */
import { userNumbersFrom } from "@/wire/fields";
import { refuse } from "../../refusal";
import type { Group, GroupMember } from "../../store/groups";
import { fileAt, urlOfFile } from "../../views/files";
import type { Sender } from "../gate";
import type { Hub } from "../hub";
import { adminsOf } from "./members";
import { hasJoined, isAdmin, type Seat } from "./rights";

/** Gives the address under which everybody finds the picture; empty without one. */
export function changePicture(
  hub: Hub,
  { account }: Sender,
  group: Group,
  address: unknown,
): string {
  const current = group.details.picture;
  const file = address ? fileAt(hub.store, String(address)) : null;
  const isOwn = file?.kind === "groupPicture" && file.owner === account;
  // Any other address would have each member's phone call on a server of the sender's choice.
  if (address && !isOwn && file?.id !== current) refuse("not_allowed");
  if (file?.id !== current) {
    hub.store.groups.setDetails(group, { picture: file?.id ?? null });
    hub.keptFiles.removePicture(group);
  }
  return file ? urlOfFile(hub, file) : "";
}

const memberOf = ({ members }: Seat, account: string): GroupMember => {
  const member = members.find((candidate) => candidate.account === account);
  return member && hasJoined(member) ? member : refuse("not_possible");
};

export function inviteAsAdmin({ store }: Hub, seat: Seat, account: string): string {
  // He has said yes to an earlier offer, or to another admin's.
  if (isAdmin(memberOf(seat, account))) refuse("expired");
  store.groups.setMember(seat.group.id, account, { isInvitedAdmin: true });
  return account;
}

/** False when there is nothing to answer any more. */
export function answerAdminInvitation(
  { store }: Hub,
  { group, own }: Seat,
  accepts: boolean,
): boolean {
  if (!own?.isInvitedAdmin) {
    if (accepts && !isAdmin(own)) refuse("not_allowed");
    return false;
  }
  store.groups.setMember(group.id, own.account, { isAdmin: accepts, isInvitedAdmin: false });
  return true;
}

/**
 * Takes the right from one admin, or from those who aren't `left`: that list may be out of date, so
 * it never makes anybody an admin. The creator keeps his, and nobody can take the last one away.
 */
export function changeAdmins(
  hub: Hub,
  { group, members, own }: Seat,
  { removed, left }: { removed?: string | undefined; left?: unknown },
): string[] {
  const remaining = userNumbersFrom(left);
  const isNamed = ({ account }: GroupMember) =>
    removed ? account === removed : !remaining.includes(account);
  const isFree = ({ account }: GroupMember) =>
    account === own?.account || account !== group.creator;
  const admins = members.filter(isAdmin);
  const losers = admins.filter((admin) => isNamed(admin) && isFree(admin));
  if (removed === group.creator && losers.length === 0) refuse("not_allowed");
  if (losers.length === admins.length) refuse("not_possible");
  for (const { account } of losers) {
    hub.store.groups.setMember(group.id, account, { isAdmin: false });
  }
  return adminsOf(hub, group);
}
