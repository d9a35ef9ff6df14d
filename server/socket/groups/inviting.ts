/** The ways into a group: an admin's invitation, its link, and a request that an admin grants. */
import { EGroupTypes, EPushTypes } from "@/wire/enums";
import { refuse } from "../../refusal";
import type { Asker } from "../../security/lookups";
import { inStretches, type Steps } from "../../steps";
import type { Group } from "../../store/groups";
import type { Hub } from "../hub";
import type { Connection } from "../line/connections";
import { unlessOverruled, writtenOf } from "../messages/moments";
import { type Audience, reach } from "../post/gate";
import { mayTellAll } from "../post/pace";
import { isFromStranger } from "../post/space";
import { repeatToReturner } from "./erasing";
import { type GroupRecord, recordAbout, shareInGroup, tellInGroup } from "./groupPost";
import { participantsOf, sendAway, tellAdmins } from "./members";
import { hasJoined, isAdmin, isInside, keepsGroup, placeIn, type Seat, seatWith } from "./rights";
import { spendViews } from "./space";

interface Concerned {
  userNumbers: readonly string[];
  message: GroupRecord;
}

/** Others mustn't fill up somebody's list of groups. */
function hasPlaceInList({ store, limiter }: Hub, invitee: Audience): boolean {
  const { all, unanswered } = store.groups.listLengthOf(invitee.account);
  const share = isFromStranger(invitee) ? 0.5 : 1;
  return (
    all < limiter.most("groupsListed") && unanswered < limiter.most("groupsUnanswered") * share
  );
}

const pairOf = ({ account }: Connection, number: string) => `${account} ${number}`;

/** Whoever knows the caller takes any number of invitations, and anybody else a few. */
function mayBeAsked(hub: Hub, caller: Connection, number: string): boolean {
  const invitee = reach(hub.store, caller, number, "groupInvitation");
  if (!invitee || !hasPlaceInList(hub, invitee)) return false;
  return (
    !isFromStranger(invitee) ||
    hub.limiter.hasLeft("groupInvitationsToStranger", pairOf(caller, number))
  );
}

/** Those who may be asked: not everybody takes invitations, and nobody from strangers. The lists of each are read. */
function* inviteesAmong(
  hub: Hub,
  caller: Connection,
  groupId: string,
  numbers: readonly string[],
): Steps<string[]> {
  const members = hub.store.groups.membersAmong(groupId, numbers);
  const known = new Set([
    ...hub.lookups.acquaintedAmong(caller.account, [...numbers]),
    ...members.filter(({ standing }) => standing !== "none").map(({ account }) => account),
  ]);
  const invitees: string[] = [];
  yield* inStretches(new Set(numbers), (number) => {
    if (known.has(number) && mayBeAsked(hub, caller, number)) invitees.push(number);
  });
  return invitees;
}

/** Refuses more people than a group takes. */
function holdPlaces({ limiter }: Hub, { members }: Seat, newcomers: readonly string[]): void {
  const inside = members.filter(isInside).map(({ account }) => account);
  limiter.hold("groupMembers", new Set([...inside, ...newcomers]).size);
}

/** Whoever isn't to be asked is left out, which the admin sees in the group's lists. */
export function* invite(
  hub: Hub,
  caller: Connection,
  { group: { id } }: Seat,
  { userNumbers, message }: Concerned,
): Steps {
  const wanted = yield* inviteesAmong(hub, caller, id, userNumbers);
  // Meanwhile he may have lost the right to ask, and some of them have joined.
  const seat = seatWith(hub, id, caller.account, "admin");
  const { group } = seat;
  const joined = hub.store.groups.membersAmong(id, wanted).filter(hasJoined);
  const isInGroup = new Set(joined.map(({ account }) => account));
  const invitees = wanted.filter((number) => !isInGroup.has(number));
  holdPlaces(hub, seat, invitees);
  hub.limiter.check("groupInvitations", caller.account, invitees.length);
  if (!mayTellAll(hub, caller, invitees, message)) refuse("inbox_full");
  // An invitation that this puts off comes again and again.
  spendViews(hub, caller, group, invitees);
  hub.limiter.count("groupInvitations", caller.account, invitees.length);
  const invitedAt = Date.now();
  for (const account of invitees) {
    hub.limiter.count("groupInvitationsToStranger", pairOf(caller, account));
    hub.store.groups.setMember(group.id, account, {
      standing: "invited",
      invitedAt,
      allowedAt: invitedAt,
      request: "none",
      lastView: null,
    });
  }
  // All lists would be some twenty kilobytes for each member of a full group.
  const news = { type: EGroupTypes.REQUEST_ADD_USER_V4, userNumbers: invitees };
  if (invitees.length > 0) {
    tellInGroup(hub, caller, group, { to: participantsOf(hub, group), event: news });
  }
  const type = EGroupTypes.REQUEST_ADD_USER;
  const isForOwnDevices = userNumbers.includes(caller.account);
  shareInGroup(
    hub,
    caller,
    group,
    { ...message, type, content: "" },
    {
      to: isForOwnDevices ? [...invitees, caller.account] : invitees,
      event: { type, messageId: message.created },
    },
  );
  const to = new Map(invitees.map((account) => [account, EPushTypes.GroupCreated]));
  hub.pushes.inGroup(caller, group, { to, message, host: caller.account });
}

/** Joining anew clears what the member was before. What he has of the chat from then he keeps. */
export function join(
  hub: Hub,
  caller: Asker,
  group: Group,
  { account = caller.account, joinedAt = Date.now() } = {},
): void {
  const { groups } = hub.store;
  const chatSince = groups.member(group.id, account)?.chatSince;
  groups.setMember(group.id, account, {
    standing: "joined",
    joinedAt,
    request: "none",
    isAdmin: false,
    isInvitedAdmin: false,
    lastView: null,
  });
  if (chatSince) repeatToReturner(hub, caller, group, { account, chatSince });
}

/**
 * Somebody who has asked to join is in. All others get the message that he would send if he had been invited: it says
 * who has let him in, waits for those who are away, and stands behind any that he was put out.
 */
function letIn(hub: Hub, caller: Connection, { id }: Group, account: string, message: GroupRecord) {
  const place = placeIn(hub, id, account);
  // Meanwhile he may have withdrawn his request, or the group has ended.
  if (place?.own?.request !== "pending") return;
  const { group } = place;
  const others = participantsOf(hub, group);
  // An admin without a line may have let somebody in and put him out again.
  const joinedAt = Math.max(group.createdAt, Math.min(writtenOf(message), Date.now()));
  join(hub, caller, group, { account, joinedAt });
  hub.store.groups.setMember(id, account, { allowedAt: joinedAt });

  const type = EGroupTypes.ON_ACCEPT_INVITE;
  const event = { type, messageId: message.created };
  shareInGroup(hub, caller, group, { ...message, type, content: "" }, { to: [account], event });
  const news = new Map([[account, EPushTypes.GroupRequestAccepted]]);
  hub.pushes.inGroup(caller, group, { to: news, message });

  const arrival = {
    ...recordAbout(hub, account, EGroupTypes.ADD_USER),
    time: String(joinedAt),
    content: caller.account,
  };
  shareInGroup(hub, caller, group, arrival, {
    to: others,
    event: { type: EGroupTypes.CREATE_MESSAGE },
  });
}

/** Lets those in who have asked to join. Earlier releases name all at once. */
export function* grant(hub: Hub, caller: Connection, seat: Seat, concerned: Concerned): Steps {
  const { group } = seat;
  const { userNumbers, message } = concerned;
  const { groups, accounts } = hub.store;
  const members = groups.membersAmong(group.id, userNumbers);
  const grantedAt = writtenOf(message);
  // Whoever has been in the group since then, and left, asks anew. One who has closed his account is about to go.
  const granted = members
    .filter(
      ({ account, request, joinedAt }) =>
        request === "pending" &&
        unlessOverruled(grantedAt, joinedAt) !== null &&
        accounts.findOpen(account) !== null,
    )
    .map(({ account }) => account);
  if (granted.length === 0) {
    // If they have joined, another admin was quicker. If not, they have withdrawn their request.
    if (!members.some(hasJoined)) refuse("not_possible");
    return;
  }
  holdPlaces(hub, seat, granted);
  yield* inStretches(granted, (account) => letIn(hub, caller, group, account, message));
}

/** An admin takes an invitation back. Another may have given a new one since, which stands. */
export function uninvite(
  hub: Hub,
  caller: Connection,
  seat: Seat,
  { userNumber, chosenAt }: { userNumber: string; chosenAt?: number | undefined },
): void {
  const { group, members } = seat;
  const invitee = members.find(({ account }) => account === userNumber);
  if (!invitee || !isInside(invitee)) return;
  if (unlessOverruled(chosenAt, invitee.invitedAt) === null) refuse("expired");
  if (hasJoined(invitee)) refuse("already_in_group");
  sendAway(hub, group, userNumber, "uninvited");
  hub.store.groupPosts.dropFor([userNumber], group.id, { types: [EGroupTypes.REQUEST_ADD_USER] });
  const event = { type: EGroupTypes.REMOVE_JOIN_REQUEST, userNumber };
  tellInGroup(hub, caller, group, { to: [...participantsOf(hub, group), userNumber], event });
}

/** Both sides see the open requests change: the admins all of them, and whoever has asked his own. */
export function announceRequests(
  hub: Hub,
  caller: Connection,
  { group }: Seat,
  type: typeof EGroupTypes.REQUEST_TO_JOIN_GROUP | typeof EGroupTypes.CANCEL_PENDING_INVITE,
  requesters: readonly string[] = [],
): void {
  tellAdmins(hub, caller, group);
  for (const member of hub.store.groups.membersAmong(group.id, requesters)) {
    const { account, request } = member;
    if (isAdmin(member)) continue;
    const listIf = (isListed: boolean) => JSON.stringify(isListed ? [account] : []);
    // Whoever isn't among them loses the group with his request.
    const users = listIf(keepsGroup(member));
    const groupInfo = { users, pendingRequests: listIf(request === "pending") };
    tellInGroup(hub, caller, group, { to: [account], event: { type, groupInfo } });
  }
}
