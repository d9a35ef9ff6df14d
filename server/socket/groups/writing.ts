/** Messages of a group. Some of them change the group too. */
import { EGroupTypes, EMsgTypes } from "@/wire/enums";
import { userNumberFrom } from "@/wire/fields";
import { hasTrait } from "@/wire/messageTypes";
import { isUserNumber } from "@/wire/numbers";
import { pushTypeInGroup } from "@/wire/push";
import { refuse } from "../../refusal";
import type { Group } from "../../store/groups";
import type { Hub } from "../hub";
import type { Connection } from "../line/connections";
import { unlessOverruled, writtenOf } from "../messages/moments";
import { changeAdmins, changePicture, inviteAsAdmin } from "./changes";
import { wasErased } from "./erasing";
import { type GroupRecord, shareInGroup } from "./groupPost";
import { part, participantsOf, placeSettledAt } from "./members";
import {
  hasJoined,
  hasLeft,
  holds,
  isAdmin,
  isLateFarewell,
  rightToSend,
  type Seat,
  type Sendable,
  seatWith,
} from "./rights";
import { hasSpaceInGroups, putOffInGroups } from "./space";

export interface Writing {
  groupId: string;
  message: GroupRecord & { type: Sendable };
  pushToken?: string | undefined;
  syncPushToken?: boolean | undefined;
  pushData?: { mentions?: string[] | undefined; reactedTo?: string | undefined } | undefined;
}

/** Whom a `REMOVE_USER` names. Old apps write a sentence when they mean themselves. */
function leaverIn({ content, user }: GroupRecord): string {
  const named = userNumberFrom(content);
  return isUserNumber(named) ? named : user;
}

/** In any other group an admin sees who comes back by the link. */
function shutOut({ store }: Hub, { id, details }: Group, account: string): void {
  if (details.isPublicGroup) store.groups.setMember(id, account, { request: "refused" });
}

function takeOut(hub: Hub, caller: Connection, seat: Seat, writing: Writing): void {
  const { group, own } = seat;
  const account = leaverIn(writing.message);
  const isOwnWish = account === caller.account;
  const member = hub.store.groups.member(group.id, account);
  const isSpared = account === group.creator && isAdmin(member);
  if (!own || !(isOwnWish || (holds(seat, "admin") && !isSpared))) refuse("not_allowed");

  const saidAt = writtenOf(writing.message);
  if (member && hasJoined(member)) {
    // Nobody escapes an admin's word by leaving and coming back by the link. Only another admin's overrules it.
    placeSettledAt(saidAt, isOwnWish ? member.joinedAt : member.allowedAt);
    const record = { ...writing.message, content: account };
    part(hub, caller, group, member, { record });
    if (!isOwnWish) shutOut(hub, group, account);
  } else if (!isOwnWish && member && hasLeft(member)) {
    // He went before the admin's phone could say so. Where he asks to come back, an admin answers anyway.
    const isNewest = unlessOverruled(saidAt, member.allowedAt) !== null;
    if (isNewest && member.request === "none") shutOut(hub, group, account);
  } else if (isOwnWish && member?.standing === "invited") {
    // He has left what he was in before, which an admin was quicker to end. His phone would take back the invitation.
    refuse("expired");
  } else if (!isOwnWish && member?.standing === "declined") {
    // Whoever was in the group before has its chat, and is no stranger to it.
    const place = { standing: "none", lastView: null } as const;
    hub.store.groups.setMember(group.id, account, member.chatSince ? { standing: "left" } : place);
  }
}

/** The record as the members get it, once the group has changed by it. */
function applied(hub: Hub, caller: Connection, seat: Seat, message: Writing["message"]) {
  const { group } = seat;
  const chosenAt = writtenOf(message);
  switch (message.type) {
    case EGroupTypes.ADD_USER: {
      // Phones take it in ahead of what was written before, so it is kept short.
      const { type, created, time, user } = message;
      return { type, created, time, user, content: JSON.stringify([caller.account]) };
    }
    case EGroupTypes.GROUP_IMAGE: {
      const picture = { address: message.content, chosenAt };
      return { ...message, content: changePicture(hub, caller, group, picture) };
    }
    case EGroupTypes.INVITE_USER_AS_ADMIN: {
      const asked = { account: userNumberFrom(message.content), chosenAt };
      return { ...message, content: inviteAsAdmin(hub, seat, asked) };
    }
    case EGroupTypes.REMOVE_ADMIN: {
      const admins = changeAdmins(hub, seat, { left: message.content, chosenAt });
      return { ...message, content: JSON.stringify(admins) };
    }
    case EMsgTypes.screenShot:
      // In the batch of waiting posts, the app knows a screenshot by this type only.
      return { ...message, type: EGroupTypes.SCREEN_SHOT };
    default:
      return message;
  }
}

/** Whether it is news that somebody has joined. He may say so as often as he may come. */
function spendArrival({ limiter }: Hub, account: string, groupId: string): boolean {
  const arrival = `${account} ${groupId} arrival`;
  const isNews = limiter.hasLeft("groupRequests", arrival);
  if (isNews) limiter.count("groupRequests", arrival);
  return isNews;
}

/** What a phone sends by itself as soon as it has something of its reader's. */
const SENT_AT_ONCE: readonly string[] = [EMsgTypes.viewOnceOpened, EMsgTypes.waitingForDelivery];

/** Whoever is blocked would see by such a message when its author is here. */
function readersOf(hub: Hub, group: Group, { type, user }: GroupRecord): string[] {
  const participants = participantsOf(hub, group);
  if (!SENT_AT_ONCE.includes(type)) return participants;
  const { between } = hub.store.contacts;
  return participants.filter((account) => !between(user, account).isBlocked);
}

/**
 * Pushes a message. Some are for one member alone, a member who is named hears that he was, and the
 * blocked make no noise.
 */
function notify(hub: Hub, caller: Connection, group: Group, writing: Writing): void {
  const { message, pushData } = writing;
  if (!pushData || hasTrait(message.type, "unpushed")) return;
  const { mentions = [], reactedTo } = pushData;
  const isInvitation = message.type === EGroupTypes.INVITE_USER_AS_ADMIN;
  const onlyReader = isInvitation ? userNumberFrom(message.content) : reactedTo;
  const participants = participantsOf(hub, group);
  const blocking = hub.store.contacts.blockingAmong(participants, caller.account);
  const readers = participants.filter(
    (account) =>
      account !== caller.account &&
      (!onlyReader || account === onlyReader) &&
      !blocking.has(account),
  );
  const typeFor = (account: string) => pushTypeInGroup(message.type, mentions.includes(account));
  const to = new Map(readers.map((account) => [account, typeFor(account)]));
  hub.pushes.inGroup(caller, group, { to, message });
}

export function write(hub: Hub, caller: Connection, writing: Writing): void {
  const { groupId, message, pushToken, syncPushToken } = writing;
  const { account } = caller;
  if (message.type === EGroupTypes.REMOVE_USER) {
    takeOut(hub, caller, seatWith(hub, groupId, account, "known"), writing);
    return;
  }
  if (isLateFarewell(hub, groupId, account, message.type)) return;

  const seat = seatWith(hub, groupId, account, rightToSend(message.type));
  if (wasErased(seat, message)) {
    // Nobody will ever read it, so it mustn't show as sent, should its author not hear of the erasure.
    if (hasTrait(message.type, "content")) refuse("expired");
    return;
  }
  const others = seat.members.filter((member) => member.account !== account);
  const awaitsFirst =
    !others.some(hasJoined) &&
    others.some(({ standing, request }) => standing === "invited" || request === "pending");
  // It waits on its author's phone, or it would show as sent and reach none of those who are about to join.
  if (awaitsFirst && hasTrait(message.type, "content")) {
    refuse("inbox_full", { isLasting: true, awaitsFirst });
  }
  if (!hasSpaceInGroups(hub, caller, message.type)) putOffInGroups(hub, caller);
  if (message.type === EGroupTypes.ADD_USER && !spendArrival(hub, account, groupId)) return;
  const { group } = seat;
  if (pushToken && (syncPushToken || !group.details.pushId)) {
    hub.store.groups.setDetails(group, { pushId: pushToken });
  }
  if (hasTrait(message.type, "content")) hub.store.groups.touch(groupId);
  const record = applied(hub, caller, seat, message);
  const isCapture = record.type === EGroupTypes.SCREEN_SHOT;
  const type = isCapture ? EGroupTypes.SCREEN_SHOT : EGroupTypes.CREATE_MESSAGE;
  const event = { type, ...(pushToken && { pushToken, syncPushToken }) };
  shareInGroup(hub, caller, group, record, { to: readersOf(hub, group, record), event });
  if (record.type === EMsgTypes.viewOnceOpened) {
    hub.keptFiles.releaseOpened(account, groupId, record.content);
  }
  notify(hub, caller, group, writing);
}

/**
 * Writes to some of the members only. A message that is sent again reaches them once more, and may
 * have other words, since it is sealed anew. So somebody who may no longer write can't repeat a
 * message either.
 */
export function writeTo(
  hub: Hub,
  caller: Connection,
  { groupId, message, to }: { groupId: string; message: Writing["message"]; to: readonly string[] },
): void {
  const seat = seatWith(hub, groupId, caller.account, rightToSend(message.type));
  if (wasErased(seat, message)) return;
  // The author may not have heard yet that the message was erased.
  if (hub.store.groupPosts.isErased(groupId, caller.account, message.created)) return;
  if (!hasSpaceInGroups(hub, caller, message.type)) putOffInGroups(hub, caller);
  const receivers = readersOf(hub, seat.group, message).filter((account) => to.includes(account));
  const event = { type: EGroupTypes.SEND_TO_SPECIFIC_USERS };
  shareInGroup(hub, caller, seat.group, message, { to: receivers, event });
}
