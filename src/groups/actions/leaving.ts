/** How members go, by themselves or by an admin's will, and how a group ends. */
import { currentUserNumber } from "@/core/account";
import { isSocketConnected } from "@/core/state/socket";
import { dbService } from "@/db";
import { commitAndTellChat } from "@/messaging/outbox/queue";
import { SocketDownError } from "@/transport";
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

/** Unsent messages go out first, since the members take none from somebody who has left. */
async function depart(own: OwnGroup, isForgotten: boolean): Promise<void> {
  const { account, group } = own;
  const { chatId } = group;
  if (mustNameAdminFirst(group, account)) {
    throw new ExpectedError("The group's only admin has to name another first");
  }
  const { request, line } = departure(chatId, account);
  const asked = { ...request, ...(isForgotten && { deleteGroup: true }) };
  const unsent = (await dbService.getPendingMessagesByGroupId(chatId)) ?? [];
  const about = unsent.findLast(({ isMessageDelivered }) => isMessageDelivered)?.created;
  const banners = bannersFor({ ...line, chatId, user: account }, [account]);
  let answer: Promise<void> | undefined;
  await commitAndTellChat(
    { account, chatId },
    {
      change: () =>
        Promise.all([
          storeGroupFields(group, fieldsOfRequest(request, group, account), account),
          storeBanners(banners, account),
        ]),
      tell: () => {
        answer = emitRequests(own, [asked]);
      },
      ...(about && { about }),
    },
  );
  if (answer) await awaitAgreement(own, answer);
}

export async function leave(groupId: string): Promise<void> {
  const own = await requireGroup(groupId);
  await depart(own, false);
  await settleGroupKey(groupId, own.account);
}

/** Takes the group off this account's phones. A member leaves it first. */
export async function deleteForMe(groupId: string): Promise<void> {
  const own = await requireGroup(groupId);
  const userNumber = own.account;
  // Offline, only half of this would happen, and the group would come back.
  if (!isSocketConnected()) throw new SocketDownError();
  if (own.group.chatContainIDs.includes(userNumber)) await depart(own, true);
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
