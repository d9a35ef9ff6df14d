/** What somebody does who isn't in the group yet, or not as an admin. */
import { inBackground, tolerate } from "@/core/debugLog";
import { getAccurateTime } from "@/core/time/clock";
import { dbService } from "@/db";
import { inChatOrder } from "@/messaging/arrivals/order";
import { EGroupEvents, EGroupTypes } from "@/wire/enums";
import { settleGroupKey } from "../keys/groupKeys";
import { removeAdminOffer } from "../record/banners";
import { refreshGroup, removeGroup, storeGroupFields } from "../record/groups";
import { excluding } from "../record/lists";
import { systemMessage } from "../send/system";
import { hasOnlyAsked } from "../standing";
import { askOfServer, changeGroup, requireGroup } from "./telling";

/** Takes an invitation, or joins a public group. */
export async function accept(groupId: string): Promise<void> {
  const own = await requireGroup(groupId);
  if (own.group.isPublicGroup) {
    await askOfServer(EGroupEvents.addUserDirectToPublicGroup, { groupId });
  }
  const type = EGroupTypes.ADD_USER;
  const message = systemMessage(groupId, type, JSON.stringify([own.account]));
  // The second request tells the members, once the server counts him among them.
  await changeGroup(
    own,
    [
      { type: EGroupTypes.ADD_USERV2, groupId, acceptedAt: Number(message.created) },
      { type: EGroupTypes.CREATE_MESSAGE, groupId, message },
    ],
    { type, created: message.created },
  );
  // While somebody is only invited, his phone hears nothing of the other members.
  inBackground("Reading a group's members and key", refreshGroup(groupId, own.account));
}

export async function decline(groupId: string): Promise<void> {
  const own = await requireGroup(groupId);
  const type = EGroupTypes.REJECT_GROUP;
  const message = systemMessage(groupId, type, own.account);
  await changeGroup(own, [{ type, groupId, message }], {
    type: EGroupTypes.REJECT_INVITATION,
    created: message.created,
  });
  await settleGroupKey(groupId, own.account);
}

export async function askToJoin(groupId: string): Promise<void> {
  const { account } = await requireGroup(groupId);
  await askOfServer(EGroupEvents.REQUEST_TO_JOIN, { groupId });
  await tolerate("Reading a group again", refreshGroup(groupId, account));
}

/** A person who knew the group by its link alone loses sight of it with his request. */
export async function withdrawRequest(groupId: string): Promise<void> {
  const { account } = await requireGroup(groupId);
  await askOfServer(EGroupEvents.CANCEL_PENDING_INVITE, { groupId });
  // Behind what came before the answer: an admin may just have let him in.
  await inChatOrder(groupId, async () => {
    const group = await dbService.getConversationsbyId(groupId, account);
    if (!group) return;
    if (hasOnlyAsked(group, account)) return removeGroup(groupId, account);
    const pendingRequests = excluding(group.pendingRequests, account);
    await storeGroupFields(group, { pendingRequests }, account);
  });
}

/** Whether one wants to be an admin. Either way the question goes from the chat, and a newer one stays. */
export async function answerAdminInvitation(groupId: string, isAccepted: boolean): Promise<void> {
  const own = await requireGroup(groupId);
  const { account } = own;
  const type = EGroupTypes.CONFIG_CHANGE;
  const subType = isAccepted ? EGroupTypes.ACCEPT_ADMIN_INVITE : EGroupTypes.REJECT_ADMIN_INVITE;
  await changeGroup(own, [{ type, subType, groupId, chosenAt: getAccurateTime() }]);
  const group = await dbService.getConversationsbyId(groupId, account);
  if (!group?.invitedAdmins.includes(account)) await removeAdminOffer(groupId, account);
  // Only admins are told who asks to join.
  if (isAccepted) inBackground("Reading who asks to join", refreshGroup(groupId, account));
}

export async function refresh(groupId: string): Promise<void> {
  const { account } = await requireGroup(groupId);
  await refreshGroup(groupId, account);
}
