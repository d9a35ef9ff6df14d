import { EGroupTypes } from "@/wire/enums";
import { userNumberFrom } from "@/wire/fields";
import { type Erased, OWN_MESSAGES, WHOLE_GROUP } from "@/wire/socket/groups";
import { refuse } from "../../refusal";
import { inStretches, type Steps } from "../../steps";
import type { Hub } from "../hub";
import type { Draft } from "../messages/messages";
import { erasedUpTo, inForce, writtenOf } from "../messages/moments";
import type { Sender } from "../post/gate";
import { type GroupRecord, keepInGroup, recordAbout, shareInGroup, withdraw } from "./groupPost";
import { participantsOf } from "./members";
import { GROUP_HISTORY, hasJoined, isAdmin, placeIn, type Seat, WRITTEN } from "./rights";

/** Whether the message was erased while it was still on its way. */
export function wasErased({ group, own }: Seat, message: Draft): boolean {
  const ownUpTo = WRITTEN.includes(message.type) ? (own?.erasedUpTo ?? 0) : 0;
  const isHistory = GROUP_HISTORY.includes(message.type);
  return isHistory && writtenOf(message) <= Math.max(inForce(group.erasedUpTo), inForce(ownUpTo));
}

/**
 * A device that erases all of the account's own messages may only then receive what its other
 * devices had written. So it is told of its own erasure too, and erases once more.
 */
const teller = (caller: Sender, messageId: Erased): Sender =>
  messageId === OWN_MESSAGES ? { ...caller, udid: "" } : caller;

const typeFor = (erased: Erased) =>
  erased === OWN_MESSAGES ? OWN_MESSAGES : EGroupTypes.GROUP_DELETE_FOR_EVERY_ONE;

/** Everybody may take back what he wrote himself, and an admin what anybody wrote. */
function mayErase({ store }: Hub, { group, own }: Seat, account: string, erased: Erased): boolean {
  if (isAdmin(own) || erased === OWN_MESSAGES) return true;
  return erased !== WHOLE_GROUP && !store.groupPosts.isByOthers(group.id, account, erased);
}

export function eraseForEveryone(
  hub: Hub,
  caller: Sender,
  seat: Seat,
  { messageId, message }: { messageId: Erased; message: GroupRecord },
): void {
  const { groups } = hub.store;
  const { group, own } = seat;
  const { account } = caller;
  if (!mayErase(hub, seat, account, messageId)) refuse("not_allowed");
  const upTo = erasedUpTo(writtenOf(message));
  if (messageId === WHOLE_GROUP) groups.noteErasure(group.id, upTo);
  if (messageId === OWN_MESSAGES) {
    groups.setMember(group.id, account, { erasedUpTo: Math.max(own?.erasedUpTo ?? 0, upTo) });
  }

  const isList = Array.isArray(messageId);
  const isOnlyOwn = messageId === OWN_MESSAGES || !isAdmin(own);
  // Two people's messages may have one id.
  const author = isOnlyOwn ? account : userNumberFrom(isList && message.author);
  withdraw(hub, caller, group.id, {
    types: messageId === OWN_MESSAGES ? WRITTEN : GROUP_HISTORY,
    ...(author && { sender: author }),
    ...(isList ? { createds: messageId } : { upTo }),
  });

  const record = {
    ...message,
    type: typeFor(messageId),
    content: JSON.stringify(messageId),
    isByAdmin: !isOnlyOwn,
    ...(!isList && { upTo }),
  };
  const event = { type: EGroupTypes.GROUP_DELETE_FOR_EVERY_ONE, messageId };
  const from = teller(caller, messageId);
  shareInGroup(hub, from, group, record, { to: participantsOf(hub, group), event });
}

/** Repeats an erasure for oneself on the account's other devices. */
export function eraseForMe(
  hub: Hub,
  caller: Sender,
  { group }: Seat,
  { messageId, message }: { messageId: Erased; message: GroupRecord },
): void {
  const type = EGroupTypes.GROUP_DELETE_FOR_ME;
  const upTo = Array.isArray(messageId) ? {} : { upTo: writtenOf(message) };
  const record = { ...message, ...upTo, type, content: JSON.stringify(messageId) };
  const from = teller(caller, messageId);
  shareInGroup(hub, from, group, record, { to: [caller.account], event: { type, messageId } });
}

/** An earlier phone that the account comes back to still has what was erased in its groups since. */
export function repeatErasures(hub: Hub, caller: Sender): Steps {
  const { account } = caller;
  function* repeatIn(id: string): Generator<void> {
    const seat = placeIn(hub, id, account);
    if (!seat?.own || !hasJoined(seat.own)) return;
    const { group, own } = seat;
    // Single messages are told for as long as the server remembers which they were.
    yield* hub.store.groupPosts.repeatErasures(caller, id, own.joinedAt);
    const repeat = (erased: Erased, by: string, upTo: number) => {
      // What the others erased before he joined never concerned him.
      if (upTo <= own.joinedAt) return;
      const content = JSON.stringify(erased);
      const record = {
        ...recordAbout(hub, by, typeFor(erased)),
        // Under this name the next sign-in finds the notice, and adds no second one.
        created: `${Math.trunc(upTo)}.5`,
        time: String(upTo),
        content,
        upTo,
      };
      keepInGroup(hub, { ...caller, udid: "" }, group, record, [account]);
    };
    repeat(WHOLE_GROUP, account, group.erasedUpTo);
    // Thousands may have been there since.
    for (const eraser of hub.store.groups.erasersIn(id, own.joinedAt)) {
      yield;
      repeat(OWN_MESSAGES, eraser.account, eraser.erasedUpTo);
    }
  }
  function* repeatAll(): Generator<void> {
    for (const id of hub.store.groups.idsOf(account)) {
      yield* repeatIn(id);
      yield;
    }
  }
  return inStretches(repeatAll(), () => {});
}
