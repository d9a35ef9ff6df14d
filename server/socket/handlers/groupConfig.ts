/*
 * Handles what phones ask of a group under its configuration events: founding it, writing in it,
 * inviting, accepting, declining, erasing, deleting and changing settings. Both events run through
 * `answer`, which has `serve` judge the request and pick a handler, runs any steps that come back,
 * and repeats the group lists when somebody came or went. `serve` drops repeats first, then sees
 * to space, then asks for pace and order, so a handler starts only after all of these. Accepting,
 * declining, deleting and configuring look up the caller's seat with the right they need before
 * they touch the store, and tell the others last.
 */
import type { z } from "zod";
import { EGroupEvents, EGroupTypes } from "@/wire/enums";
import { hasTrait } from "@/wire/messageTypes";
import { refuse } from "../../refusal";
import { isSteps, type Steps } from "../../steps";
import type { Group, GroupDetails } from "../../store/groups";
import {
  answerAdminInvitation,
  changeAdmins,
  changePicture,
  inviteAsAdmin,
} from "../groups/changes";
import { eraseForEveryone, eraseForMe } from "../groups/erasing";
import {
  type GroupRecord,
  keyFor,
  repeatLists,
  shareInGroup,
  tellInGroup,
} from "../groups/groupPost";
import { grant, invite, join, uninvite } from "../groups/inviting";
import {
  closeGroup,
  holdGroups,
  participantsOf,
  placeSettledAt,
  sendAway,
} from "../groups/members";
import { hasJoined, isLateFarewell, type Right, seatIn, seatWith } from "../groups/rights";
import { type change, type creation, groupConfig, inviting } from "../groups/shapes";
import { hasSpaceForFarewells, putOffInGroups } from "../groups/space";
import { write, writeTo } from "../groups/writing";
import type { Hub } from "../hub";
import type { Connection } from "../line/connections";
import type { Router } from "../line/router";
import { vouched } from "../messages/messages";
import { unlessOverruled, writtenOf } from "../messages/moments";
import { isNextInOrder } from "../post/order";
import { mayTellAll } from "../post/pace";
import { leaveDiskToReaders } from "../post/space";

/**
 * The answer whenever a handler returns nothing. A repeat that `serve` drops gets it too, so the
 * phone hears the same as it would have the first time.
 */
const SAVED = { status: "ok", type: "msg_saved" };

/** Creates the group, or says once more to its creator what his phone has missed. */
function create(hub: Hub, input: z.infer<typeof creation>, caller: Connection) {
  const { type, groupId: id, ...details } = input;
  const { store, limiter, groupKeys } = hub;
  const { account } = caller;
  const known = seatIn(hub, id, account);
  // Only a creator who is still joined counts as repeating. The same id from anybody else, or from
  // a creator who has left, goes on to the check for `group_exists`.
  const isRepeat = known?.group.creator === account && hasJoined(known.own);
  if (!isRepeat) {
    holdGroups(hub, account);
    // Counted first, since the answer below tells whether somebody else has founded this group.
    limiter.spend("groups", account);
    if (store.groups.find(id)) refuse("group_exists");
    // The group has to stand before its first member is written. The creator is then joined and
    // admin at once, with no invitation in between.
    store.groups.create({ id, creator: account, ...groupKeys.create() }, details);
    store.groups.setMember(id, account, {
      standing: "joined",
      joinedAt: Date.now(),
      isAdmin: true,
    });
  }
  // Looked up anew, since `known` was read before a new group and its creator were stored. A
  // returning creator takes the same way to his answer.
  const { group } = seatWith(hub, id, account, "member");
  return { status: "ok", data: keyFor(hub, group, account) };
}

/**
 * A reverse PIN that was entered after the acceptance takes this group too, even if the server
 * hears of both only now. Whoever has gone, or declined, since he said yes is asked anew by a later invitation.
 */
function accept(hub: Hub, id: string, caller: Connection, acceptedAt?: number): void {
  // The wide right "known" leaves it to the next lines to tell the cases apart: whoever has joined
  // gets the usual answer without joining twice, and whoever has no open invitation is refused.
  const { own, group } = seatWith(hub, id, caller.account, "known");
  if (hasJoined(own)) return;
  if (own?.standing !== "invited") refuse("not_allowed");
  // The phone's `acceptedAt` isn't stored as it stands. It is settled together with the time of
  // the invitation, and the outcome becomes `joinedAt`.
  join(hub, caller, group, { joinedAt: placeSettledAt(acceptedAt, own.invitedAt) });
}

/**
 * Turns down an open invitation and tells the participants. Without one it ends quietly, so a
 * second device that declines as well causes no second notice.
 */
function decline(hub: Hub, id: string, caller: Connection, record: GroupRecord): void {
  const { account } = caller;
  const { own, group } = seatWith(hub, id, account, "known");
  if (own?.standing !== "invited") return;
  placeSettledAt(writtenOf(record), own.invitedAt);
  sendAway(hub, group, account, "declined");
  // The invitation may still wait for his other devices. Left there, it would be handed to them
  // after he has declined.
  hub.store.groupPosts.dropFor([account], id, { types: [EGroupTypes.REQUEST_ADD_USER] });
  // He is added to the recipients by name, since he has just been sent away and his own devices
  // must hear of it too. The content becomes his account number, whatever the phone wrote there.
  shareInGroup(
    hub,
    caller,
    group,
    { ...record, content: account },
    {
      to: [...participantsOf(hub, group), account],
      event: { type: EGroupTypes.REJECT_GROUP, userNumber: account },
    },
  );
}

/**
 * Closes the group, which takes an admin. The content of the record is replaced by the account
 * number, so nothing that the phone put there is passed on.
 */
function remove(hub: Hub, id: string, caller: Connection, record: GroupRecord): void {
  const { account } = caller;
  const { group } = seatWith(hub, id, account, "admin");
  // The asking device hears of it too: it may be killed before it has the answer.
  closeGroup(hub, { ...caller, udid: "" }, group, { ...record, content: account });
}

/**
 * What a plain member may ask for, as it concerns his own invitation. A change that isn't listed
 * falls back to "admin" in `configure`, so a new kind stays closed to members until it is entered
 * here.
 */
const RIGHT_TO_CHANGE: Partial<Record<z.infer<typeof change>["subType"], Right>> = {
  [EGroupTypes.ACCEPT_ADMIN_INVITE]: "member",
  [EGroupTypes.REJECT_ADMIN_INVITE]: "member",
};

/**
 * The settings that `settle` judges one by one. A key that is present counts as chosen, whatever
 * its value, so one that wasn't chosen must be left out and not set to undefined.
 */
type Settled = Partial<Pick<GroupDetails, "groupName" | "groupDescription" | "whoCanPost">>;

/** Under which name the time is kept when each was chosen. */
const TIMED_AS: Record<keyof Settled, EGroupTypes> = {
  groupName: EGroupTypes.GROUP_NAME,
  groupDescription: EGroupTypes.GROUP_DESCRIPTION,
  whoCanPost: EGroupTypes.WHO_CAN_POST,
};

/** Earlier releases send both, whichever of them was changed. */
function wordsChanged({ groupName, groupDescription }: Settled, { details }: Group): Settled {
  // With the name "Chess" and the description "Mondays" stored, a request with "Chess" and
  // "Fridays" yields the description alone, and "Go" with "Mondays" the name alone. A text that
  // was merely sent along thus doesn't get the time of this choice. If neither differs, the name
  // is still returned and judged.
  const isNewText = groupDescription !== undefined && groupDescription !== details.groupDescription;
  if (!isNewText) return { groupName };
  return groupName === details.groupName ? { groupDescription } : { groupName, groupDescription };
}

function configure(hub: Hub, input: z.infer<typeof change>, caller: Connection): void {
  const { account } = caller;
  const { type, subType, groupId: id, chosenAt } = input;
  // Comes before the right is looked up, so a late farewell gets the ordinary answer and not a
  // refusal.
  if (isLateFarewell(hub, id, account, subType)) return;
  const seat = seatWith(hub, id, account, RIGHT_TO_CHANGE[subType] ?? "admin");
  const { group } = seat;
  // Everybody is told, as of a post.
  hub.limiter.spend("groupPosts", account);

  /** Each setting is judged by itself: an admin may have chosen it offline, and another admin since. */
  function settle(chosen: Settled): Settled {
    // A copy, so that the times in the group's details stay untouched if the whole change is
    // refused below.
    const times = { ...group.details.chosenAt };
    const news: Settled = {};
    for (const name of Object.keys(TIMED_AS) as (keyof Settled)[]) {
      // The time of the choice is held against the time of this one setting. If both texts were
      // chosen at 500 while the name was settled at 700 and the description at 300, the
      // description passes and the name is dropped.
      const settledAt = name in chosen && unlessOverruled(chosenAt, times[TIMED_AS[name]]);
      if (!settledAt) continue;
      times[TIMED_AS[name]] = settledAt;
      Object.assign(news, { [name]: chosen[name] });
    }
    // Refused only when nothing at all has passed. If one of two settings holds, it is stored and
    // told without the other.
    if (Object.keys(news).length === 0) refuse("expired");
    // Values and times are written together, since the next choice is judged by the time of the
    // value that stands.
    hub.store.groups.setDetails(group, { ...news, chosenAt: times });
    return news;
  }

  /** What the others are told; null when nothing has changed. */
  function apply(): object | null {
    switch (input.subType) {
      case EGroupTypes.GROUP_NAME: {
        // Read before `settle` writes. Its result is spread over these texts, so the event carries
        // the new text beside the one that stays.
        const { groupName, groupDescription } = group.details;
        // The phones take both texts from this event.
        return { groupName, groupDescription, ...settle(wordsChanged(input, group)) };
      }
      case EGroupTypes.GROUP_DESCRIPTION:
        // The key is present even when the phone sent no text, so `settle` takes that as a choice:
        // leaving the description out clears it.
        return settle({ groupDescription: input.groupDescription ?? "" });
      case EGroupTypes.WHO_CAN_POST:
        return settle({ whoCanPost: input.whoCanPost });
      case EGroupTypes.GROUP_IMAGE:
        return {
          groupImage: changePicture(hub, caller, group, { address: input.groupImage, chosenAt }),
        };
      case EGroupTypes.INVITE_USER_AS_ADMIN:
        return {
          invitedAdmin: inviteAsAdmin(hub, seat, { account: input.invitedAdmin, chosenAt }),
        };
      case EGroupTypes.REMOVE_ADMIN: {
        const losers = { removed: input.userNumber, left: input.admin, chosenAt };
        return { admin: JSON.stringify(changeAdmins(hub, seat, losers)) };
      }
      case EGroupTypes.ACCEPT_ADMIN_INVITE:
      case EGroupTypes.REJECT_ADMIN_INVITE: {
        const accepts = input.subType === EGroupTypes.ACCEPT_ADMIN_INVITE;
        // Null rather than an empty object, since `configure` would still send an event for the
        // latter.
        return answerAdminInvitation(hub, seat, { accepts, chosenAt })
          ? { userNumber: account }
          : null;
      }
    }
  }

  const news = apply();
  if (!news) return;
  const event = { type, subType, ...news };
  // The recipients are read after the change has been applied, and a change that was refused never
  // gets here.
  tellInGroup(hub, caller, group, { to: participantsOf(hub, group), event });
}

/**
 * Requests whose own type shows the coming or going. A removal travels as a message and shows only
 * in the type of that message, so it is tested apart.
 */
const COMINGS_AND_GOINGS: readonly string[] = [
  EGroupTypes.ADD_USERV2,
  EGroupTypes.REJECT_GROUP,
  EGroupTypes.ON_ACCEPT_INVITE,
];

/** Whether somebody comes or goes, of which the asking device hears nothing more than the answer. */
const movesSomebody = (input: z.infer<typeof groupConfig>) =>
  COMINGS_AND_GOINGS.includes(input.type) ||
  ("message" in input && input.message.type === EGroupTypes.REMOVE_USER);

export function groupConfigHandlers(router: Router, hub: Hub): void {
  /** A client's message with its author's name, which is the server's to say. */
  const recordOf = <Message extends { type: string; created: string }>(
    message: Message,
    { account }: Connection,
  ) => ({
    ...vouched(hub, account, message),
    user: account,
    remainingDeliveredTo: undefined,
    pendingDownloads: undefined,
  });

  /** A phone that had no answer sends it again, when there may be nothing left to judge it by. */
  const isRepeat = (input: z.infer<typeof groupConfig>, { account }: Connection) =>
    "message" in input &&
    input.type !== EGroupTypes.SEND_TO_SPECIFIC_USERS &&
    hub.store.groupPosts.find(input.groupId, account, input.message.created) !== null;

  // May return an answer, nothing, or steps that have yet to run; `answer` tells them apart. The
  // handlers rely on the order of the checks before the switch.
  function serve(input: z.infer<typeof groupConfig>, caller: Connection): unknown {
    const { groupId: id } = input;
    // Has to precede the checks of pace and order, so that a post which is already stored is
    // neither refused nor written twice.
    if (isRepeat(input, caller)) return;
    if ("message" in input && hasTrait(input.message.type, "content")) leaveDiskToReaders(hub);
    if ("message" in input && !hasSpaceForFarewells(hub, caller, input.message.type)) {
      putOffInGroups(hub, caller);
    }
    // A function, so that `isNextInOrder` can ask for the pace itself. A request without a message
    // has no order to keep and is asked at once. The bare id is enough for the recipients, as a
    // group that is being founded can't be looked up yet.
    const mayGo = () => mayTellAll(hub, caller, participantsOf(hub, { id }), input);
    const isNext = "message" in input ? isNextInOrder(caller, id, input.message, mayGo) : mayGo();
    if (!isNext) refuse("inbox_full");
    switch (input.type) {
      case EGroupTypes.CREATE_GROUPV4:
        return create(hub, input, caller);
      case EGroupTypes.CREATE_MESSAGE:
      case EGroupTypes.RESEND_MESSAGE:
      case EGroupTypes.SCREEN_SHOT:
        return write(hub, caller, { ...input, message: recordOf(input.message, caller) });
      case EGroupTypes.SEND_TO_SPECIFIC_USERS:
        return writeTo(hub, caller, { ...input, message: recordOf(input.message, caller) });
      case EGroupTypes.REQUEST_ADD_USER_V4:
      case EGroupTypes.ON_ACCEPT_INVITE: {
        const seat = seatWith(hub, id, caller.account, "admin");
        const concerned = { ...input, message: recordOf(input.message, caller) };
        const isGrant = input.type === EGroupTypes.ON_ACCEPT_INVITE;
        return isGrant ? grant(hub, caller, seat, concerned) : invite(hub, caller, seat, concerned);
      }
      case EGroupTypes.ADD_USERV2:
        return accept(hub, id, caller, input.acceptedAt);
      case EGroupTypes.REJECT_GROUP:
        return decline(hub, id, caller, recordOf(input.message, caller));
      case EGroupTypes.REMOVE_JOIN_REQUEST:
        return uninvite(hub, caller, seatWith(hub, id, caller.account, "admin"), input);
      case EGroupTypes.GROUP_DELETE_FOR_EVERY_ONE:
      case EGroupTypes.GROUP_DELETE_FOR_ME: {
        // Erasing for oneself asks no more than accepting an invitation does, while erasing for
        // everyone takes a member.
        const isForMe = input.type === EGroupTypes.GROUP_DELETE_FOR_ME;
        const seat = seatWith(hub, id, caller.account, isForMe ? "known" : "member");
        const erased = { ...input, message: recordOf(input.message, caller) };
        return (isForMe ? eraseForMe : eraseForEveryone)(hub, caller, seat, erased);
      }
      case EGroupTypes.DELETE_GROUP:
        return remove(hub, id, caller, recordOf(input.message, caller));
      case EGroupTypes.CONFIG_CHANGE:
        return configure(hub, input, caller);
    }
  }

  function* answer(input: z.infer<typeof groupConfig>, caller: Connection): Steps<unknown> {
    const reply = serve(input, caller);
    // Steps are run to their end before the lists are repeated, so the lists show the finished
    // change. Whatever throws on the way skips both the lists and the answer.
    const answered = (isSteps(reply) ? yield* reply : reply) ?? SAVED;
    // Happens for a dropped repeat as well, when the first attempt may have ended before its lists
    // went out.
    if (movesSomebody(input)) repeatLists(hub, caller, input.groupId);
    return answered;
  }
  router.on(EGroupEvents.GROUP_CONFIG, groupConfig, answer);
  router.on(EGroupEvents.ON_ACCEPT_INVITE, inviting, answer);
}
