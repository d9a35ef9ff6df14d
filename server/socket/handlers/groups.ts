/*
 * Serves what phones ask about groups apart from their configuration: keys, the invitation link,
 * requests to join, details, acknowledgements and leaving for good. A visitor first has his link
 * checked, which stores its key in his member record; asking or joining later compares that key
 * with the group's present one, so a renewed link ends the claim of whoever opened the old one. An
 * admin's refusal ends it too, until it is forgiven or the link is renewed. The handlers share
 * their state through the store and the limits in the hub, and those for joining settle the right
 * first, then the limits, then the record, and tell others last.
 */
import { z } from "zod";
import { EGroupEvents, EGroupTypes, EScoketEvents } from "@/wire/enums";
import * as field from "../../http/fields";
import { optional } from "../../http/fields";
import { refuse } from "../../refusal";
import { inStretches, mapped, type Steps } from "../../steps";
import { describeGroup, groupLinkOf } from "../../views/group";
import { isListedFor } from "../groups/greeting";
import { keyFor, serversCreated, shareInGroup, viewOf } from "../groups/groupPost";
import { announceRequests, join } from "../groups/inviting";
import { adminsOf, closeView, holdGroups, partForGood, unmuted } from "../groups/members";
import { byAuthor, reportDelivery } from "../groups/reporting";
import {
  hasForgotten,
  hasJoined,
  isInside,
  keepsGroup,
  placeIn,
  type Seat,
  seatIn,
  seatWith,
} from "../groups/rights";
import { spendViews } from "../groups/space";
import { leaveEverything } from "../groups/wiping";
import type { Hub } from "../hub";
import type { Connection } from "../line/connections";
import { type Router, WHILE_LEAVING } from "../line/router";
import { messageOf, vouched } from "../messages/messages";
import { mayTellAll } from "../post/pace";

const groupId = field.textOrNumber(20);
const oneGroup = z.object({ groupId });
const numbers = z.array(field.userNumber).max(1000);
const sender = optional(field.userNumber);
const chatId = optional(groupId);
const postName = z.object({ messageId: field.textOrNumber(30), chatId, sender });

/**
 * The list is tried first, then a single name, and both come out in one shape: `{ messageId: "7"
 * }` becomes `{ messages: [{ messageId: "7" }] }`. An empty list passes and acknowledges nothing.
 */
const acknowledgement = z.union([
  z.object({ messages: z.array(postName).max(500) }),
  postName.transform((name) => ({ messages: [name] })),
]);

/** The group takes nobody in whom its limit doesn't allow. */
function hasPlace({ limiter }: Hub, { members }: Seat): boolean {
  // Counts without the newcomer, hence "less than": under a limit of 100, 99 inside leave one
  // place and 100 leave none. Members who aren't inside take up no place.
  return members.filter(isInside).length < limiter.most("groupMembers");
}

/** Whether the visitor has opened the link that is good now, and no admin has refused him since. */
const cameByLink = ({ group, own }: Seat) =>
  group.linkKey !== null && own?.linkKey === group.linkKey && own.request !== "refused";

/** For whoever comes by the link, and wasn't invited. */
function spendVisit(hub: Hub, { group }: Seat, caller: Connection): void {
  const { account } = caller;
  // Account and group together, so that asking one group doesn't use up the visits to another.
  const visit = `${account} ${group.id}`;
  holdGroups(hub, account);
  // Only checked here and counted at the end, so a visit that is refused in between isn't held
  // against him.
  hub.limiter.check("groupRequests", visit);
  if (!mayTellAll(hub, caller, adminsOf(hub, group), {})) refuse("too_many_requests");
  spendViews(hub, caller, group, [account]);
  hub.limiter.count("groupRequests", visit);
}

function keyHandlers(router: Router, hub: Hub): void {
  const { store } = hub;

  router.on(EGroupEvents.GROUP_KEY_CHANGE_BY_ID, oneGroup, (input, { account }) => {
    const seat = seatIn(hub, input.groupId, account);
    // What was written before he had to go may still wait for him.
    const mayRead = isInside(seat?.own) || store.groupPosts.hasWaiting(account, input.groupId);
    if (!seat || !mayRead) refuse("not_allowed");
    return { status: "ok", data: keyFor(hub, seat.group, account) };
  });

  // The caller's key has changed, and the keys of his groups are sealed under the old one.
  router.on(EGroupEvents.ALL_GROUPS_KEY_CHANGEDV3, z.unknown(), (_, caller) => {
    const { account } = caller;
    return inStretches(store.groups.idsOf(account), (id) => {
      // The ids were listed before the first stretch, and he may have left a group since, so each
      // place is looked up in its own turn.
      const seat = placeIn(hub, id, account);
      if (!seat || !isInside(seat.own)) return;
      const type = EGroupTypes.KEY_CHANGED;
      // Dropped before the new notice is stored. A device that was away thus finds the latest
      // change of key for a group and not one for every change.
      store.groupPosts.dropFor([account], id, { types: [type], sender: account });
      // One value serves as the record's `created` and `time` and as the event's `created`, so all
      // of them name the same moment.
      const created = serversCreated(hub);
      const record = { type, created, time: created, user: account };
      // The asking device needs it as much as the others.
      const from = { ...caller, udid: "" };
      shareInGroup(hub, from, seat.group, record, { to: [account], event: { type, created } });
    });
  });
}

function linkHandlers(router: Router, hub: Hub): void {
  const { store } = hub;

  router.on(EGroupEvents.getGrouplink, oneGroup, function* (input, caller): Steps<object> {
    const { id } = seatWith(hub, input.groupId, caller.account, "admin").group;
    hub.limiter.spend("links", caller.account);
    // Renewed before anybody is forgiven. From here on the old key no longer matches, so those
    // forgiven below need the new link to come in.
    const link = groupLinkOf(hub, store.groups.renewLink(id));
    // Thousands may have been refused.
    yield* inStretches(store.groups.refusedIn(id), (account) =>
      store.groups.forgive(id, [account]),
    );
    // The link that the other admins' phones show is dead.
    const renewed = seatIn(hub, id, caller.account);
    // The seat was read anew because other requests may run between the stretches, and the group
    // may have been closed meanwhile. The link is returned either way.
    if (renewed) announceRequests(hub, caller, renewed, EGroupTypes.CANCEL_PENDING_INVITE);
    return { status: "ok", data: link };
  });

  router.on(
    EGroupEvents.CHECK_GROUP_INVITE_LINK,
    z.object({ inviteLink: field.text(2000) }),
    ({ inviteLink }, { account }) => {
      // The key must stand at the very end: "/group/Ab_9-x" gives "Ab_9-x", while the same with a
      // slash or a query behind it doesn't match.
      const key = /\/group\/([\w-]+)$/.exec(inviteLink)?.[1] ?? "";
      const group = store.groups.findByLink(key) ?? refuse("expired");
      const seat = seatIn(hub, group.id, account) ?? refuse("expired");
      // The same word as for an unknown link, so the answer doesn't tell him that an admin has
      // refused him.
      if (seat.own?.request === "refused") refuse("expired");
      const { groupName } = group.details;
      // Whoever is inside passes however full the group is. For others a full group is an answer
      // and not a refusal, so it can carry the name, and it comes before the key is stored, so
      // this visit gives no claim to join.
      if (!isInside(seat.own) && !hasPlace(hub, seat)) {
        return { status: "error", statusCode: "group_full", data: { groupName } };
      }
      // `cameByLink` compares this stored key later. The way in that it opens lasts until the link
      // is renewed or an admin refuses him.
      store.groups.setMember(group.id, account, { linkKey: key });
      return { status: "ok", data: describeGroup(hub, group, account) };
    },
  );
}

function requestHandlers(router: Router, hub: Hub): void {
  const { store } = hub;

  /** Says what the link itself would say by now: it may have been renewed since the visitor opened it. */
  function seatOfVisitor(id: string, account: string): Seat {
    const seat = seatIn(hub, id, account);
    return seat && cameByLink(seat) ? seat : refuse("expired");
  }

  /** Thousands may ask, and whoever has been in the group is left with a view of his own. */
  function* endRequests(
    seat: Seat,
    caller: Connection,
    requesters: readonly string[],
    request: "refused" | "none",
  ): Steps {
    const { id } = seat.group;
    // Collects only those whose request was still pending in their turn, so the single
    // announcement at the end doesn't name somebody who was let in meanwhile.
    const ended: string[] = [];
    yield* inStretches(requesters, (requester) => {
      // Another admin may have let him in meanwhile.
      const member = store.groups.member(id, requester);
      if (member?.request !== "pending") return;
      // Judged by the record as it was before the change. Whoever keeps the group retains his mute
      // settings and has his view closed; for anybody else the settings from `unmuted` are written
      // along with the end of the request.
      const isKept = keepsGroup(member);
      store.groups.setMember(id, requester, { request, ...(!isKept && unmuted()) });
      if (isKept) closeView(hub, id, requester);
      ended.push(requester);
    });
    announceRequests(hub, caller, seat, EGroupTypes.CANCEL_PENDING_INVITE, ended);
  }

  router.on(EGroupEvents.REQUEST_TO_JOIN, oneGroup, (input, caller) => {
    const { account } = caller;
    const seat = seatOfVisitor(input.groupId, account);
    // Ends before `spendVisit`, so asking again while a request is pending costs nothing and tells
    // the admins nothing new.
    if (hasJoined(seat.own) || seat.own?.request === "pending") return;
    // Spent before the request is stored, so a visitor who is over a limit leaves no pending
    // request behind.
    spendVisit(hub, seat, caller);
    store.groups.setMember(input.groupId, account, { request: "pending", lastView: null });
    announceRequests(hub, caller, seat, EGroupTypes.REQUEST_TO_JOIN_GROUP, [account]);
  });

  router.on(
    EGroupEvents.CANCEL_PENDING_INVITE,
    z.object({ groupId, userNumbers: optional(numbers) }),
    function* ({ groupId: id, userNumbers }, caller): Steps {
      const { account } = caller;
      // The presence of `userNumbers` decides who speaks. With it an admin turns others away, and
      // they become "refused"; without it the caller takes back his own request, which becomes
      // "none" and leaves the link open to him. An empty list still counts as an admin's.
      const seat = seatWith(hub, id, account, userNumbers ? "admin" : "known");
      const named = userNumbers ?? [account];
      // Numbers without a pending request are passed over and don't fail the rest.
      const requesters = store.groups
        .membersAmong(id, named)
        .filter((member) => member.request === "pending")
        .map((member) => member.account);
      if (requesters.length > 0) {
        yield* endRequests(seat, caller, requesters, userNumbers ? "refused" : "none");
      }
      // Asked anew after the requests have ended, since somebody named may have joined during the
      // stretches. A caller who withdrew his own request isn't told of it.
      if (!userNumbers || !store.groups.membersAmong(id, named).some(hasJoined)) return;
      // Another admin was quicker, and this one would believe that he has kept them all out. What fails undoes its own
      // turn, and the others' requests have ended.
      yield;
      refuse("already_in_group");
    },
  );

  router.on(
    EGroupEvents.REMOVE_USERS_FROM_REJECTED_LINKS,
    z.object({ groupId, userNumbers: numbers }),
    ({ groupId: id, userNumbers }, caller) => {
      const seat = seatWith(hub, id, caller.account, "admin");
      // If nobody was forgiven, the admins' phones have nothing to update, and no announcement
      // goes out.
      if (store.groups.forgive(id, userNumbers) === 0) return;
      announceRequests(hub, caller, seat, EGroupTypes.CANCEL_PENDING_INVITE);
    },
  );

  router.on(EGroupEvents.addUserDirectToPublicGroup, oneGroup, (input, caller) => {
    const { account } = caller;
    const seat = seatIn(hub, input.groupId, account) ?? refuse("expired");
    const { own, group } = seat;
    if (hasJoined(own)) return;
    // There are two ways in, an open invitation or the present link, and either one opens a public
    // group only.
    const isAsked = own?.standing === "invited" || cameByLink(seat);
    if (!group.details.isPublicGroup || !isAsked) refuse("expired");
    // Only a visitor by the link is held to the limits here; an invited one goes straight to
    // `join`. The place is checked before the visit is spent, so a full group costs him none.
    if (own?.standing !== "invited") {
      if (!hasPlace(hub, seat)) refuse("group_full");
      spendVisit(hub, seat, caller);
    }
    join(hub, caller, group);
  });
}

export function groupHandlers(router: Router, hub: Hub): void {
  const { store, keptFiles, limiter } = hub;
  keyHandlers(router, hub);
  linkHandlers(router, hub);
  requestHandlers(router, hub);

  router.on(EGroupEvents.GET_GROUP_DETAIL_BY_ID, oneGroup, (input, { account }) => {
    const seat = seatIn(hub, input.groupId, account) ?? refuse("not_allowed");
    // Whoever holds the present link may look before he joins. Others must have the group in their
    // list.
    if (!cameByLink(seat) && !isListedFor(seat)) refuse("not_allowed");
    return { status: "ok", response: viewOf(hub, seat.group, account) };
  });

  router.on(
    EScoketEvents.GROUP_MESSAGES_REMOVE_MESSAGES_BY_ID,
    acknowledgement,
    function* ({ messages }, caller): Steps {
      // Names are looked up only among the posts that wait for this caller. The finds are merged
      // and regrouped by author, so that an author's posts are acknowledged and reported together.
      const found = yield* mapped(store.groupPosts.waitingAs(caller, messages), (posts) => posts);
      yield* inStretches(byAuthor(found.flat()), (posts) => {
        store.groupPosts.acknowledge(caller, posts);
        // A post with a file is acknowledged but not yet reported. Its report follows when the
        // phone has fetched the file and calls the handler below.
        reportDelivery(
          hub,
          caller,
          posts.filter(({ file }) => file === null),
        );
      });
    },
  );

  router.on(
    EScoketEvents.REMOVE_USER_FROM_PENDING_DOWNLOADS,
    z.object({ messageId: field.textOrNumber(30), sender: field.userNumber, chatId: groupId }),
    ({ messageId, sender: author, chatId: id }, caller) => {
      const seat = seatIn(hub, id, caller.account);
      const post = store.groupPosts.named(id, author, messageId);
      if (!seat || !post || !hasJoined(seat.own)) return;
      // The file is released even when no report is left for this pair; the limit only holds back
      // the news to the author. The pair has a direction, so reports from A to B and from B to A
      // are counted apart.
      keptFiles.release(caller, { created: post.created, conversationId: id, sender: author });
      const pair = `${caller.account} ${author}`;
      if (!limiter.hasLeft("fileReports", pair)) return;
      limiter.count("fileReports", pair);
      reportDelivery(hub, caller, [post]);
    },
  );

  // The group mustn't come back with the next list of groups. He may have joined on another device meanwhile.
  router.on(EGroupEvents.REMOVE_USER_FROM_GROUP_USER, oneGroup, (input, caller) => {
    const seat = seatIn(hub, input.groupId, caller.account);
    // Without a record, or with one that is already forgotten, nothing is left to part from, and a
    // repeated request gets the usual quiet end.
    if (!seat?.own || hasForgotten(seat.own)) return;
    partForGood(hub, caller, seat.group, seat.own);
  });

  router.on(
    EGroupEvents.GROUP_REVERSE_PIN_TRGIGGERED,
    z.object({ message: messageOf([EGroupTypes.DELETE_GROUP]) }),
    ({ message }, caller: Connection) =>
      leaveEverything(hub, caller, vouched(hub, caller.account, message)),
    WHILE_LEAVING,
  );
}
