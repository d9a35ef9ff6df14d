/** Erasures that are made here. Each is stored with the event that tells of it, so it works offline. */

import { inBackground } from "@/core/debugLog";
import { noteErasure } from "@/core/erasedSince";
import { isAdmin } from "@/core/helpers/people";
import { dbService } from "@/db";
import type { Erasure } from "@/db/messages/delete/erasures";
import { clearUpAfter } from "@/messaging/chats/clearUp";
import { commitAndTellChat } from "@/messaging/outbox/queue";
import { EGroupTypes } from "@/wire/enums";
import { ExpectedError } from "@/wire/expected";
import {
  type AuthorsIds,
  idsByAuthor,
  type MessageKey,
  type MessageRecord,
} from "@/wire/records/message";
import { type Erased, OWN_MESSAGES, WHOLE_GROUP } from "@/wire/socket/groups";
import { systemMessage } from "../send/system";
import { awaitAgreement, emitRequests, type OwnGroup, requireGroup } from "./telling";

/**
 * Whether an erasure is for the account's own phones or for every member's.
 */
type Reach = typeof EGroupTypes.GROUP_DELETE_FOR_ME | typeof EGroupTypes.GROUP_DELETE_FOR_EVERY_ONE;

/** The event that tells of an erasure, with the erasure's stamp as its own. */
function erasure(
  groupId: string,
  type: Reach,
  messageId: Erased,
  { upTo, seenUpTo, had }: Partial<Erasure> = {},
) {
  // This one pairing gives the inner message a type of its own, while the outer event keeps the
  // plain one. Erasing one's own for oneself doesn't get it.
  const isOwnForAll = messageId === OWN_MESSAGES && type === EGroupTypes.GROUP_DELETE_FOR_EVERY_ONE;
  const content = JSON.stringify(messageId);
  // Listed messages come without `upTo`, and then `systemMessage` picks the stamp. Otherwise 5000
  // becomes "5000", so the event and the deletion share one limit.
  const stamp = upTo === undefined ? undefined : String(upTo);
  const message = systemMessage(groupId, isOwnForAll ? OWN_MESSAGES : type, content, stamp);
  return { type, groupId, messageId, message: { ...message, keptOutUpTo: seenUpTo, had } };
}

/**
 * Makes one event per author, since the stamps in a list are told apart only together with who
 * wrote them. Three messages by two people give two events, and an empty list gives none.
 */
function erasuresOf(groupId: string, type: Reach, lists: readonly AuthorsIds[]) {
  return lists.map(({ author, createds }) => {
    const { message, ...told } = erasure(groupId, type, createds);
    return { ...told, message: { ...message, author } };
  });
}

/**
 * What was erased here can't be had back, though the server may refuse the rest, such as when a right has just been
 * lost. So this rejects then: the others still have it.
 */
async function eraseAndTell(
  own: OwnGroup,
  change: () => Promise<readonly MessageRecord[]>,
  told: readonly ReturnType<typeof erasure>[],
): Promise<void> {
  // Another device may just have erased what was chosen here.
  if (told.length === 0) return;
  const { account, group } = own;
  const route = { account, chatId: group.chatId };
  // `told` isn't empty here, so `every` can't be true for want of events.
  const isForMe = told.every(({ type }) => type === EGroupTypes.GROUP_DELETE_FOR_ME);
  let answer = Promise.resolve();
  const deleted = await commitAndTellChat(route, {
    change,
    // Keeps the promise aside and returns nothing, so the commit doesn't wait for the server's
    // answer, which may be long in coming while offline.
    tell: () => {
      answer = emitRequests(own, told);
    },
    ...(!isForMe && { ifRefused: { groupId: group.chatId, lines: [], isErasure: true } }),
  });
  // An erasure for oneself is done once it is stored, so a late or failed answer is only logged.
  // One for everyone waits below for the server's agreement, and the clearing up has begun by then
  // even if that is refused.
  if (isForMe) inBackground("Telling of an erasure", answer);
  await Promise.all([clearUpAfter(deleted, route), isForMe || awaitAgreement(own, answer, true)]);
}

/** Takes messages off this account's phones. */
export async function eraseForMe(groupId: string, messages: readonly MessageKey[]): Promise<void> {
  const own = await requireGroup(groupId);
  const { account } = own;
  const lists = idsByAuthor(messages);
  // Only described here: `eraseAndTell` hands it to the commit along with the events. The deleted
  // records of each author are joined into one list for the clearing up.
  const change = async () => {
    const erasing = lists.map(({ author, createds }) =>
      dbService.getAnddeleteMessagesByArrayIdsForMe(groupId, createds, { account, author }),
    );
    return (await Promise.all(erasing)).flat();
  };
  await eraseAndTell(own, change, erasuresOf(groupId, EGroupTypes.GROUP_DELETE_FOR_ME, lists));
}

/** Leaves tombstones at every member's. Only an admin may do that to what others wrote. */
export async function eraseForEveryone(
  groupId: string,
  messages: readonly MessageKey[],
): Promise<void> {
  const own = await requireGroup(groupId);
  const { account: deleter, group } = own;
  // Checked before anything is deleted, so a list with a single message by somebody else is
  // refused whole when the caller is no admin.
  if (!isAdmin(group, deleter) && messages.some(({ user }) => user !== deleter)) {
    throw new ExpectedError("Only an admin may erase what others wrote");
  }
  const lists = idsByAuthor(messages);
  const change = async () => {
    const erasing = lists.map(({ author, createds }) => {
      const reach = { deleter, account: deleter, author };
      return dbService.getAnddeleteMessagesByArrayIdsForEveryOne(groupId, createds, reach);
    });
    return (await Promise.all(erasing)).flat();
  };
  const told = erasuresOf(groupId, EGroupTypes.GROUP_DELETE_FOR_EVERY_ONE, lists);
  await eraseAndTell(own, change, told);
}

async function eraseAll(
  own: OwnGroup,
  type: Reach,
  seen: Pick<Erasure, "seenUpTo" | "had"> = {},
): Promise<void> {
  const { account, group } = own;
  const { chatId } = group;
  // The stamp is taken once, ahead of the change, so that this phone and those that are told erase
  // up to the same point.
  const reach = { upTo: await dbService.stampErasure(account, chatId), ...seen };
  const change = async () => {
    await dbService.eraseChatUpTo(chatId, { ...reach, keepsChat: true }, account);
    return [];
  };
  await eraseAndTell(own, change, [erasure(chatId, type, WHOLE_GROUP, reach)]);
}

/** Only what this phone has had is erased: messages that it never had weren't meant. */
export async function eraseAllForMe(groupId: string): Promise<void> {
  const own = await requireGroup(groupId);
  // A stamp alone would also swallow a message written at 100 that arrives only after an erasure
  // stamped 200. These two marks go with the erasure, so that such a message is spared here and on
  // the account's other devices.
  const seenUpTo = await dbService.getLastExchange(own.account, groupId);
  const had = await dbService.getNewestHad(own.account, groupId);
  await eraseAll(own, EGroupTypes.GROUP_DELETE_FOR_ME, { seenUpTo, had });
}

export async function eraseAllForEveryone(groupId: string): Promise<void> {
  const own = await requireGroup(groupId);
  if (!isAdmin(own.group, own.account)) {
    throw new ExpectedError("Only an admin may erase a group's messages for everyone");
  }
  // No marks go along, so the stamp alone sets the limit, also for members who haven't yet
  // received what was written before it.
  await eraseAll(own, EGroupTypes.GROUP_DELETE_FOR_EVERY_ONE);
}

async function eraseOwn(groupId: string, type: Reach): Promise<void> {
  const own = await requireGroup(groupId);
  const { account } = own;
  // As no marks of what was had are passed on, this also covers one's own messages sent from
  // another device that this one hasn't heard of.
  const upTo = await dbService.stampErasure(account, groupId);
  const change = () => {
    const erasing = dbService.deleteParticipantMessagesByGroupId(account, groupId, {
      upTo,
      account,
    });
    // Gets the promise of the deletion, not its result, so the erasure is noted while the deletion
    // may still be running. Awaiting it first would leave a gap between the two.
    noteErasure(erasing, account, { chatId: groupId, upTo });
    return erasing;
  };
  const told = [erasure(groupId, type, OWN_MESSAGES, { upTo })];
  await eraseAndTell(own, change, told);
}

export const eraseOwnForMe = (groupId: string): Promise<void> =>
  eraseOwn(groupId, EGroupTypes.GROUP_DELETE_FOR_ME);

/**
 * Needs no admin, since it reaches only what the caller wrote. Unlike `eraseForEveryone` it leaves
 * no tombstones: the messages go altogether.
 */
export const eraseOwnForEveryone = (groupId: string): Promise<void> =>
  eraseOwn(groupId, EGroupTypes.GROUP_DELETE_FOR_EVERY_ONE);
