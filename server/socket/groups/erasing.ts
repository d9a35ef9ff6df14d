import { EGroupTypes } from "@/wire/enums";
import { userNumberFrom } from "@/wire/fields";
import { type Erased, OWN_MESSAGES, WHOLE_GROUP } from "@/wire/socket/groups";
import { idOfNote } from "@/wire/time";
import { refuse } from "../../refusal";
import type { Asker } from "../../security/lookups";
import { inStretches, type Steps } from "../../steps";
import { emptiedUpToOf, type Group } from "../../store/groups";
import type { Hub } from "../hub";
import type { Draft } from "../messages/messages";
import { erasedUpTo, inForce, writtenOf } from "../messages/moments";
import type { Sender } from "../post/gate";
import {
  type GroupRecord,
  keepInGroup,
  recordAbout,
  shareInGroup,
  tellInGroup,
  withdraw,
} from "./groupPost";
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
  const isList = Array.isArray(messageId);
  if (messageId === OWN_MESSAGES) groups.noteEraser(group.id, account, upTo);
  else if (!isList) groups.noteErasure(group.id, upTo);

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

/** Word of an erasure that names no single messages, once more. */
const repeated = (hub: Hub, erased: Erased, by: string, upTo: number): GroupRecord => ({
  ...recordAbout(hub, by, typeFor(erased)),
  // Under this name the next sign-in finds the notice, and adds no second one.
  created: idOfNote(upTo),
  time: String(upTo),
  content: JSON.stringify(erased),
  upTo,
});

/**
 * Whoever comes back to a group still has what was taken back while he was out of it. If an admin has erased everything
 * meanwhile, he keeps what he had: his chat isn't emptied because he is let in.
 */
export function repeatToReturner(
  hub: Hub,
  caller: Asker,
  group: Group,
  { account, chatSince }: { account: string; chatSince: number },
): void {
  const { groups, groupPosts } = hub.store;
  function* missed(): Generator<GroupRecord> {
    for (const { body, type, created, sender } of groupPosts.erasuresSince(group.id, chatSince)) {
      yield { ...body, type, created, user: sender };
    }
    for (const eraser of groups.erasersIn(group.id, chatSince)) {
      yield repeated(hub, OWN_MESSAGES, eraser.account, eraser.erasedUpTo);
    }
  }
  const from = { account, address: caller.address, udid: "" };
  const to = [account];
  const steps = inStretches(missed(), (erasure) => {
    // He may have gone again meanwhile.
    if (!hasJoined(groups.member(group.id, account))) return;
    const message = keepInGroup(hub, from, group, erasure, to);
    const messageId = JSON.parse(String(message.content));
    const event = { type: EGroupTypes.GROUP_DELETE_FOR_EVERY_ONE, messageId, message };
    tellInGroup(hub, from, group, { to, event });
  });
  hub.errands.begin(caller, "Repeating what was erased in a group", steps);
}

/**
 * An earlier phone that the account comes back to still has what was erased in its groups since. Where the account has
 * left, that goes as far as it was told then.
 */
export function repeatErasures(hub: Hub, caller: Sender): Steps {
  const { account } = caller;
  const { groups, groupPosts } = hub.store;
  function* repeatIn(id: string): Generator<void> {
    const place = placeIn(hub, id, account);
    if (!place?.own) return;
    const { group, own } = place;
    const upTo = hasJoined(own) ? Number.MAX_SAFE_INTEGER : own.leftAt;
    if (upTo === 0) return;
    // Single messages are told for as long as the server remembers which they were.
    yield* groupPosts.repeatErasures(caller, id, { since: own.chatSince, upTo });
    const repeat = (erased: Erased, by: string, stamp: number) => {
      const record = repeated(hub, erased, by, stamp);
      keepInGroup(hub, { ...caller, udid: "" }, group, record, [account]);
    };
    const emptiedUpTo = emptiedUpToOf(group, own);
    if (emptiedUpTo > own.chatSince) repeat(WHOLE_GROUP, account, emptiedUpTo);
    // Thousands may have been there since.
    for (const eraser of groups.erasersIn(id, own.chatSince, upTo)) {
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
