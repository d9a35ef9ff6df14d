/** How members go, by themselves or by an admin's will, and how a group ends. */
import { currentUserNumber } from "@/core/account";
import { withDeadline } from "@/core/async/deadline";
import { tolerate } from "@/core/debugLog";
import { isSocketConnected } from "@/core/state/socket";
import { dbService } from "@/db";
import { ALL_THAT_LEAVES } from "@/db/pendingEvents";
import { checkGroupPendingMessages } from "@/messaging/outbox/pending";
import { commitAndTellChat, sendSoon } from "@/messaging/outbox/queue";
import { endWithAccount, SocketDownError } from "@/transport";
import { EGroupEvents, EGroupTypes } from "@/wire/enums";
import { ExpectedError } from "@/wire/expected";
import type { ChatDetails } from "@/wire/records/conversation";
import type { GroupConfigRequest } from "@/wire/socket/groups";
import { settleGroupKey } from "../keys/groupKeys";
import { bannersFor, storeBanners } from "../record/banners";
import { fieldsOfRequest } from "../record/changes";
import { deleteGroup, storeGroupFields } from "../record/groups";
import { systemMessage } from "../send/system";
import {
  ANSWER_DEADLINE_MS,
  askOfServer,
  awaitAgreement,
  changeGroup,
  emitRequests,
  type OwnGroup,
  requireGroup,
} from "./telling";

/** A group with members needs an admin, so its only one has to name another before he leaves. */
export function mustNameAdminFirst(
  { admin, chatContainIDs }: Pick<ChatDetails, "admin" | "chatContainIDs">,
  account = currentUserNumber(),
): boolean {
  const others = chatContainIDs.filter((member) => member !== account);
  return admin.length === 1 && admin[0] === account && others.length > 0;
}

function departure(groupId: string, member: string) {
  const message = systemMessage(groupId, EGroupTypes.REMOVE_USER, member);
  const request: GroupConfigRequest = { type: EGroupTypes.CREATE_MESSAGE, groupId, message };
  return { request, line: { type: EGroupTypes.REMOVE_USER, created: message.created } };
}

export async function removeMember(groupId: string, member: string): Promise<void> {
  const own = await requireGroup(groupId);
  const { request, line } = departure(groupId, member);
  await changeGroup(own, [request], { ...line, about: [member] });
}

function requireOtherAdmin({ account, group }: OwnGroup): void {
  if (mustNameAdminFirst(group, account)) {
    throw new ExpectedError("The group's only admin has to name another first");
  }
}

/**
 * The server hears of it once nothing of the account's is going out any more, since the members take nothing from
 * somebody who has left. A file may be on its way for long, and needs the group's key until then. One that shows as
 * failed may never go, and isn't waited for.
 */
export async function leave(groupId: string): Promise<void> {
  const own = await requireGroup(groupId);
  requireOtherAdmin(own);
  const { account, group } = own;
  const { chatId } = group;
  const { request, line } = departure(chatId, account);
  const banners = bannersFor({ ...line, chatId, user: account }, [account]);
  let answer: Promise<void> | undefined;
  await commitAndTellChat(
    { account, chatId },
    {
      change: () =>
        Promise.all([
          storeGroupFields(group, fieldsOfRequest(request, group, account), account),
          storeBanners(banners, account),
          // Without a line, what has failed only waits for one.
          isSocketConnected() && dbService.refuseFailedUploads(chatId, account),
        ]),
      tell: () => {
        answer = emitRequests(own, [request]);
      },
      about: ALL_THAT_LEAVES,
      ifRefused: { groupId: chatId, lines: [line.created], isErasure: false },
    },
  );
  // What the server has no space for is given up once it is tried again.
  sendSoon({ account, chatId });
  if (answer) {
    await awaitAgreement(
      own,
      answer.then(() => settleGroupKey(chatId, account)),
    );
  }
}

/**
 * Takes the group off this account's phones, now or not at all: in a week, what was written since would go too. A
 * member leaves it with that.
 */
export async function deleteForMe(groupId: string): Promise<void> {
  const own = await requireGroup(groupId);
  const userNumber = own.account;
  if (!isSocketConnected()) throw new SocketDownError();
  if (own.group.chatContainIDs.includes(userNumber)) {
    requireOtherAdmin(own);
    const what = "Sending what waits";
    const sending = withDeadline(checkGroupPendingMessages(groupId), ANSWER_DEADLINE_MS, what);
    await endWithAccount(tolerate(what, sending));
  }
  await askOfServer(EGroupEvents.REMOVE_USER_FROM_GROUP_USER, { groupId, userNumber });
  await deleteGroup(groupId);
}

/** Ends the group for all. The chat goes here once the server has agreed. */
export async function deleteForEveryone(groupId: string): Promise<void> {
  const { account } = await requireGroup(groupId);
  const type = EGroupTypes.DELETE_GROUP;
  const message = systemMessage(groupId, type, account);
  await askOfServer(EGroupEvents.GROUP_CONFIG, { type, groupId, from: account, message });
  await deleteGroup(groupId);
}
