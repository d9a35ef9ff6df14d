/** Erasures that are made here. Each is stored with the event that tells of it, so it works offline. */

import { inBackground } from "@/core/debugLog";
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
import { emitRequests, type OwnGroup, requireGroup } from "./telling";

type Reach = typeof EGroupTypes.GROUP_DELETE_FOR_ME | typeof EGroupTypes.GROUP_DELETE_FOR_EVERY_ONE;

/** The event that tells of an erasure, with the erasure's stamp as its own. */
function erasure(
  groupId: string,
  type: Reach,
  messageId: Erased,
  { upTo, seenUpTo, had }: Partial<Erasure> = {},
) {
  const isOwnForAll = messageId === OWN_MESSAGES && type === EGroupTypes.GROUP_DELETE_FOR_EVERY_ONE;
  const content = JSON.stringify(messageId);
  const stamp = upTo === undefined ? undefined : String(upTo);
  const message = systemMessage(groupId, isOwnForAll ? OWN_MESSAGES : type, content, stamp);
  return { type, groupId, messageId, message: { ...message, keptOutUpTo: seenUpTo, had } };
}

function erasuresOf(groupId: string, type: Reach, lists: readonly AuthorsIds[]) {
  return lists.map(({ author, createds }) => {
    const { message, ...told } = erasure(groupId, type, createds);
    return { ...told, message: { ...message, author } };
  });
}

async function eraseAndTell<Result>(
  own: OwnGroup,
  change: () => Promise<Result>,
  told: readonly ReturnType<typeof erasure>[],
): Promise<Result> {
  const { account, group } = own;
  return commitAndTellChat(
    { account, chatId: group.chatId },
    {
      change,
      tell: () => {
        // What the server refuses here, such as a right just lost, can't be undone.
        inBackground("Telling of an erasure", emitRequests(own, told));
      },
    },
  );
}

async function clearUp(
  deleted: readonly MessageRecord[],
  { account, group: { chatId } }: OwnGroup,
): Promise<void> {
  await clearUpAfter(deleted, { chatId, account });
}

/** Takes messages off this account's phones. */
export async function eraseForMe(groupId: string, messages: readonly MessageKey[]): Promise<void> {
  const own = await requireGroup(groupId);
  const { account } = own;
  const lists = idsByAuthor(messages);
  const change = () =>
    Promise.all(
      lists.map(({ author, createds }) =>
        dbService.getAnddeleteMessagesByArrayIdsForMe(groupId, createds, { account, author }),
      ),
    );
  const told = erasuresOf(groupId, EGroupTypes.GROUP_DELETE_FOR_ME, lists);
  await clearUp((await eraseAndTell(own, change, told)).flat(), own);
}

/** Leaves tombstones at every member's. Only an admin may do that to what others wrote. */
export async function eraseForEveryone(
  groupId: string,
  messages: readonly MessageKey[],
): Promise<void> {
  const own = await requireGroup(groupId);
  const { account: deleter, group } = own;
  if (!isAdmin(group, deleter) && messages.some(({ user }) => user !== deleter)) {
    throw new ExpectedError("Only an admin may erase what others wrote");
  }
  const lists = idsByAuthor(messages);
  const change = () =>
    Promise.all(
      lists.map(({ author, createds }) => {
        const reach = { deleter, account: deleter, author };
        return dbService.getAnddeleteMessagesByArrayIdsForEveryOne(groupId, createds, reach);
      }),
    );
  const told = erasuresOf(groupId, EGroupTypes.GROUP_DELETE_FOR_EVERY_ONE, lists);
  await clearUp((await eraseAndTell(own, change, told)).flat(), own);
}

async function eraseAll(
  own: OwnGroup,
  type: Reach,
  seen: Pick<Erasure, "seenUpTo" | "had"> = {},
): Promise<void> {
  const { account, group } = own;
  const { chatId } = group;
  const reach = { upTo: await dbService.stampErasure(account, chatId), ...seen };
  const change = () => dbService.eraseChatUpTo(chatId, { ...reach, keepsChat: true }, account);
  await eraseAndTell(own, change, [erasure(chatId, type, WHOLE_GROUP, reach)]);
}

/** Only what this phone has had is erased: messages that it never had weren't meant. */
export async function eraseAllForMe(groupId: string): Promise<void> {
  const own = await requireGroup(groupId);
  const seenUpTo = await dbService.getLastExchange(own.account, groupId);
  const had = await dbService.getNewestHad(own.account, groupId);
  await eraseAll(own, EGroupTypes.GROUP_DELETE_FOR_ME, { seenUpTo, had });
}

export async function eraseAllForEveryone(groupId: string): Promise<void> {
  const own = await requireGroup(groupId);
  if (!isAdmin(own.group, own.account)) {
    throw new ExpectedError("Only an admin may erase a group's messages for everyone");
  }
  await eraseAll(own, EGroupTypes.GROUP_DELETE_FOR_EVERY_ONE);
}

async function eraseOwn(groupId: string, type: Reach): Promise<void> {
  const own = await requireGroup(groupId);
  const { account } = own;
  const upTo = await dbService.stampErasure(account, groupId);
  const change = () =>
    dbService.deleteParticipantMessagesByGroupId(account, groupId, { upTo, account });
  const told = [erasure(groupId, type, OWN_MESSAGES, { upTo })];
  await clearUp(await eraseAndTell(own, change, told), own);
}

export const eraseOwnForMe = (groupId: string): Promise<void> =>
  eraseOwn(groupId, EGroupTypes.GROUP_DELETE_FOR_ME);

export const eraseOwnForEveryone = (groupId: string): Promise<void> =>
  eraseOwn(groupId, EGroupTypes.GROUP_DELETE_FOR_EVERY_ONE);
