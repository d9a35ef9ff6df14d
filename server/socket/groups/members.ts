/** How people come into a group and go from it. */
import { EGroupTypes } from "@/wire/enums";
import { refuse } from "../../refusal";
import { isLongAway } from "../../security/sessions";
import type { Group, GroupMember } from "../../store/groups";
import { describeGroup } from "../../views/group";
import type { Hub } from "../hub";
import { unlessOverruled } from "../messages/moments";
import type { Sender } from "../post/gate";
import {
  dropAllFor,
  type GroupRecord,
  PERSONAL,
  recordAbout,
  serversCreated,
  shareInGroup,
  tellInGroup,
  withdraw,
} from "./groupPost";
import { hasJoined, isAdmin, isInside, seatIn } from "./rights";

const accountsOf = (members: readonly GroupMember[]) => members.map(({ account }) => account);

export const participantsOf = ({ store }: Hub, { id }: Pick<Group, "id">) =>
  accountsOf(store.groups.membersOf(id).filter(hasJoined));

export const adminsOf = ({ store }: Hub, { id }: Group) =>
  accountsOf(store.groups.membersOf(id).filter(isAdmin));

/** Refuses another group to whoever has as many as one may have. */
export function holdGroups({ store, limiter }: Hub, account: string): void {
  limiter.hold("groupsListed", store.groups.listLengthOf(account).all + 1);
}

/** Admins see who asks to join, whom they have refused, and the link. All lists would be some twenty kilobytes for each. */
export function tellAdmins(hub: Hub, from: Sender, group: Group): void {
  const to = adminsOf(hub, group);
  const [reader] = to;
  if (!reader) return;
  const { pendingRequests, rejectedRequests, inviteLink } = describeGroup(hub, group, reader);
  const groupInfo = { pendingRequests, rejectedRequests, inviteLink };
  // Upon the other type that brings lists, a phone looks for itself among the group's people.
  const type = EGroupTypes.REQUEST_TO_JOIN_GROUP;
  tellInGroup(hub, from, group, { to, event: { type, groupInfo } });
}

/**
 * When somebody has come or gone. A phone without a line may say so days later, and what is older than `since`, when he
 * last came or was asked to, is refused. It isn't "expired", since that phone's chat has a line about it to take back.
 */
export const placeSettledAt = (chosenAt: number | undefined, since: number): number =>
  unlessOverruled(chosenAt, since) ?? refuse("not_possible");

/** For accounts that have nothing more to do with the group. */
function releaseFiles(hub: Hub, from: Sender, { id }: Group, accounts: readonly string[]): void {
  hub.errands.begin(from, "Releasing a group's files", hub.keptFiles.releaseChat(id, accounts));
}

/** Takes the group from everybody. `record` is the last that they hear of it. */
export function closeGroup(hub: Hub, from: Sender, group: Group, record: GroupRecord): void {
  const { store } = hub;
  // They keep their chats, as do all who had left.
  for (const account of store.groups.dismissReturners(group.id)) {
    const listed = JSON.stringify([account]);
    const groupInfo = { users: listed, leftUsers: listed, pendingRequests: "[]" };
    const event = { type: EGroupTypes.CANCEL_PENDING_INVITE, groupInfo };
    tellInGroup(hub, from, group, { to: [account], event });
  }
  const isConcerned = (member: GroupMember) => isInside(member) || member.request === "pending";
  const to = accountsOf(store.groups.membersOf(group.id).filter(isConcerned));
  dropAllFor(hub, from, to, group.id);
  releaseFiles(hub, from, group, to);
  hub.keptFiles.removePicture(group);
  // Waiting records that hand out the group's key are of no use any more.
  withdraw(hub, from, group.id, { types: PERSONAL });
  shareInGroup(hub, from, group, record, { to, event: { type: EGroupTypes.DELETE_GROUP } });
  store.groups.close(group.id);
}

/**
 * The group's next admin: whoever an admin has chosen for that, else the member of longest standing. That goes by the
 * order of the list, since when somebody has joined is his phone's word. Somebody who hasn't been here for a month may
 * never come back, and is taken only if all are like that.
 */
function heirOf({ store }: Hub, { id }: Group): GroupMember | undefined {
  const heirs = store.groups
    .membersOf(id)
    .filter(hasJoined)
    .sort((one, other) => Number(other.isInvitedAdmin) - Number(one.isInvitedAdmin));
  const isHere = ({ account }: GroupMember) => !store.devices.holding(account).every(isLongAway);
  return heirs.find(isHere) ?? heirs[0];
}

/** No group is left without an admin. */
function settleAdmins(hub: Hub, from: Sender, group: Group): void {
  const heir = adminsOf(hub, group).length === 0 && heirOf(hub, group);
  if (heir) {
    const place = { isAdmin: true, isInvitedAdmin: false, rightsChosenAt: Date.now() };
    hub.store.groups.setMember(group.id, heir.account, place);
  }
  const admin = JSON.stringify(adminsOf(hub, group));
  const event = { type: EGroupTypes.CONFIG_CHANGE, subType: EGroupTypes.REMOVE_ADMIN, admin };
  tellInGroup(hub, from, group, { to: participantsOf(hub, group), event });
}

/**
 * From now on the group is to him as it is at this moment, unless he is in it or asked into it. One that was
 * closed before shows him nothing newer.
 */
export function closeView(hub: Hub, id: string, account: string, wasMember = false): void {
  const seat = seatIn(hub, id, account);
  if (!seat || isInside(seat.own) || hub.store.groups.member(id, account)?.lastView) return;
  const lastView = { ...describeGroup(hub, seat.group, account, wasMember) };
  hub.store.groups.setMember(id, account, { lastView });
}

export function sendAway(
  hub: Hub,
  { id }: Group,
  account: string,
  standing: "left" | "deleted" | "declined" | "uninvited",
): void {
  const own = seatIn(hub, id, account)?.own;
  hub.store.groups.setMember(id, account, {
    standing,
    // A refusal stays, or he could delete the group from his phone and come back by the same link.
    request: own?.request === "refused" ? "refused" : "none",
    isAdmin: false,
    isInvitedAdmin: false,
  });
  closeView(hub, id, account, hasJoined(own));
}

/** Of a group that goes from his phones. Left there, it would silence the next invitation. */
export const unmuted = () => ({ mutedAt: null, mutedMinutes: null, muteChosenAt: Date.now() });

/**
 * He has deleted the group, so it goes from all his devices, once they are here. The asking one may have lost
 * its answer.
 */
function forget(hub: Hub, from: Sender, group: Group, account: string): void {
  const own = seatIn(hub, group.id, account)?.own;
  sendAway(hub, group, account, "deleted");
  if (own?.standing === "invited") {
    // The others see him no more, and may ask him again.
    const event = { type: EGroupTypes.REMOVE_JOIN_REQUEST, userNumber: account };
    tellInGroup(hub, from, group, { to: participantsOf(hub, group), event });
  }
  if (own?.request === "pending") tellAdmins(hub, from, group);
  // Somebody may delete any number of groups, and each view would take twenty kilobytes.
  const place = { forgottenAt: Date.now(), lastView: null, ...unmuted() };
  hub.store.groups.setMember(group.id, account, place);
  dropAllFor(hub, from, [account], group.id);
  releaseFiles(hub, from, group, [account]);
  const type = EGroupTypes.DELETE_GROUP;
  shareInGroup(hub, { ...from, udid: "" }, group, recordAbout(hub, account, type), {
    to: [account],
    event: { type },
  });
}

/** A participant goes. `record` tells everybody, himself included, and is the last that he gets. */
export function part(
  hub: Hub,
  from: Sender,
  group: Group,
  { account, isAdmin: wasAdmin }: GroupMember,
  { record, hasDeleted = false }: { record: GroupRecord; hasDeleted?: boolean },
): void {
  const event = { type: EGroupTypes.CREATE_MESSAGE };
  shareInGroup(hub, from, group, record, { to: participantsOf(hub, group), event });
  if (hasDeleted) forget(hub, from, group, account);
  else sendAway(hub, group, account, "left");
  if (participantsOf(hub, group).length === 0) {
    const created = serversCreated(hub);
    closeGroup(hub, from, group, { ...record, type: EGroupTypes.DELETE_GROUP, created });
  } else if (wasAdmin) {
    settleAdmins(hub, from, group);
  }
}

/** The member leaves for good, and the group goes from all his devices. */
export function partForGood(hub: Hub, from: Sender, group: Group, own: GroupMember): void {
  const { account } = own;
  if (hasJoined(own)) {
    const record = recordAbout(hub, account, EGroupTypes.REMOVE_USER);
    part(hub, from, group, own, { record, hasDeleted: true });
  } else {
    forget(hub, from, group, account);
  }
}
