/** What admins settle for all, and each member for himself. */
import { apiService } from "@/api";
import { refusalIn } from "@/api/errors";
import { requireCurrentUser } from "@/core/account";
import { tolerate } from "@/core/debugLog";
import { trim, trimName } from "@/core/helpers/text";
import { getAccurateTime } from "@/core/time/clock";
import { dbService } from "@/db";
import { assertSignedIn } from "@/messaging/friends/store";
import { commitAndSync } from "@/messaging/telling/ownDevices";
import { socketService } from "@/transport";
import { EGroupEvents, EGroupTypes, type WHOCANPOSTINGROUP } from "@/wire/enums";
import { ExpectedError } from "@/wire/expected";
import { type GroupConfigRequest, groupLinkReplyShape } from "@/wire/socket/groups";
import { checked } from "@/wire/socket/shapes";
import { refreshGroup } from "../record/groups";
import { systemMessage } from "../send/system";
import { changeGroup, requireGroup } from "./telling";

type Picture = Parameters<typeof apiService.uploadGroupProfilePicture>[0];

const type = EGroupTypes.CONFIG_CHANGE;

/** Asks a member to become an admin. The chat shows him the question. */
export async function inviteAdmin(groupId: string, member: string): Promise<void> {
  const own = await requireGroup(groupId);
  const subType = EGroupTypes.INVITE_USER_AS_ADMIN;
  const message = systemMessage(groupId, subType, member);
  await changeGroup(own, [
    { type: EGroupTypes.CREATE_MESSAGE, groupId, message },
    { type, subType, groupId, invitedAdmin: member, chosenAt: Number(message.created) },
  ]);
}

/** Takes away an admin's rights, which may be one's own. */
export async function removeAdmin(groupId: string, userNumber: string): Promise<void> {
  const own = await requireGroup(groupId);
  const subType = EGroupTypes.REMOVE_ADMIN;
  const chosenAt = getAccurateTime();
  await changeGroup(own, [{ type, subType, groupId, userNumber, chosenAt }]);
}

/**
 * Name and description are changed apart, so that neither undoes what another admin has made of the
 * other.
 */
export async function setProfile(
  groupId: string,
  profile: { name?: string; description?: string },
): Promise<void> {
  const own = await requireGroup(groupId);
  const common = { type, groupId, chosenAt: getAccurateTime() };
  const requests: GroupConfigRequest[] = [];
  if (profile.name !== undefined) {
    const groupName = trimName(profile.name);
    if (!groupName) throw new ExpectedError("A group needs a name");
    requests.push({ ...common, subType: EGroupTypes.GROUP_NAME, groupName });
  }
  if (profile.description !== undefined) {
    const groupDescription = trim(profile.description);
    requests.push({ ...common, subType: EGroupTypes.GROUP_DESCRIPTION, groupDescription });
  }
  await changeGroup(own, requests);
}

export async function setWhoCanPost(groupId: string, whoCanPost: WHOCANPOSTINGROUP): Promise<void> {
  const own = await requireGroup(groupId);
  const subType = EGroupTypes.WHO_CAN_POST;
  const chosenAt = getAccurateTime();
  await changeGroup(own, [{ type, subType, groupId, whoCanPost, chosenAt }]);
}

/**
 * Two requests tell the members' phones, which fetch the picture by the first that reaches them:
 * one waits for members who are away.
 */
async function announcePicture(groupId: string, groupImage: string): Promise<void> {
  const own = await requireGroup(groupId);
  const subType = EGroupTypes.GROUP_IMAGE;
  const message = systemMessage(groupId, subType, groupImage);
  await changeGroup(own, [
    { type: EGroupTypes.CREATE_MESSAGE, groupId, message },
    { type, subType, groupId, groupImage, chosenAt: Number(message.created) },
  ]);
}

export async function setPicture(groupId: string, picture: Picture): Promise<void> {
  const { account, group } = await requireGroup(groupId);
  const { data } = await apiService.uploadGroupProfilePicture(picture, group.imageUrl);
  // Another account of this phone may be in the group as well.
  assertSignedIn(account);
  await announcePicture(groupId, data);
}

/** The server deletes the picture's file as well. */
export async function removePicture(groupId: string): Promise<void> {
  const { group } = await requireGroup(groupId);
  if (group.imageUrl) await announcePicture(groupId, "");
}

/** A new link, which also forgives those whose requests were refused. */
export async function resetLink(groupId: string): Promise<string> {
  const { account } = await requireGroup(groupId);
  const reply = await socketService.askServer(EGroupEvents.getGrouplink, { groupId });
  const answer = checked(groupLinkReplyShape, reply);
  if (!answer) throw refusalIn(reply);
  // He may be no admin any more, or another have made a newer one.
  await tolerate("Reading a group again", refreshGroup(groupId, account));
  return answer.data;
}

/**
 * The link that the group has, or its first. Another admin may have made it, who alone has heard of it:
 * a new one would end the one that he has given to people.
 */
export async function getLink(groupId: string): Promise<string> {
  const { account } = await requireGroup(groupId);
  return (await refreshGroup(groupId, account))?.inviteLink || resetLink(groupId);
}

/** How long one's own messages live from now on. The members aren't told, the own phones are. */
export async function setTimer(groupId: string, seconds: number): Promise<void> {
  const account = requireCurrentUser();
  const change = {
    type: "groupBubbleSettings",
    chatId: groupId,
    isBubbleEnabled: String(seconds > 0),
    bubbleDuration: String(seconds),
  };
  await commitAndSync(
    () => dbService.updateConversationBubbleSetting(groupId, seconds, account),
    change,
  );
}
