/** Being let into a group: by an admin who invites, or who grants what one has asked for. */
import { dbService } from "@/db";
import type { Incoming, MessageHandler } from "@/messaging/arrivals/incoming";
import { EGroupTypes } from "@/wire/enums";
import { userNumberFrom } from "@/wire/fields";
import { recordFrom } from "@/wire/json";
import { type GroupInvitation, groupInvitationShape } from "@/wire/socket/groups";
import { checked } from "@/wire/socket/shapes";
import { createGroupKey } from "../keys/groupKeys";
import { storeBanners } from "../record/banners";
import { storeDescribedGroup } from "../record/groups";
import { groupStanding } from "../standing";

/** One invitation stands in the chat, the latest. */
async function showInvitation({ message, chatId, account }: Incoming, inviter: string) {
  const type = EGroupTypes.REQUEST_TO_JOIN_GROUP;
  const { created, time } = message;
  await dbService.deleteMessageByType(type, chatId);
  await storeBanners([{ type, chatId, user: inviter, receiver: account, created, time }], account);
}

async function enter(incoming: Incoming, invitation: GroupInvitation): Promise<void> {
  const { message, chatId, account, road } = incoming;
  const { from, groupInfo } = invitation;
  const stored = await dbService.getConversationsbyId(chatId, account);
  // The list of groups at the connection's start is newer than a message that waited.
  const group =
    stored && road === "batch"
      ? stored
      : await storeDescribedGroup({ ...groupInfo, groupId: chatId }, account);
  await createGroupKey({ ...invitation, groupId: chatId }, account);

  if (message.type === EGroupTypes.ON_ACCEPT_INVITE) {
    const { created, time } = message;
    const line = { type: EGroupTypes.ADD_USER, chatId, user: from, receiver: account };
    return storeBanners([{ ...line, created, time }], account);
  }
  const isOwn = from === account || userNumberFrom(groupInfo.createdBy) === account;
  // He may have answered on another phone, and even left again since.
  if (isOwn || (group && groupStanding(group, account) !== "invited")) return;
  await showInvitation(incoming, userNumberFrom(groupInfo.userNumber) || from);
}

export const receiveInvitation: MessageHandler = async (incoming) => {
  const content = recordFrom(incoming.message.content);
  const invitation = checked(groupInvitationShape, { groupId: incoming.chatId, ...content });
  if (invitation) await enter(incoming, invitation);
  return "done";
};
