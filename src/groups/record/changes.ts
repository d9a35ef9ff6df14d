/** What an event changes about its group. */
import { EGroupTypes as Type } from "@/wire/enums";
import type { ConversationRecord } from "@/wire/records/conversation";
import type { GroupConfigRequest, GroupEventOf } from "@/wire/socket/groups";
import {
  declining,
  excluding,
  type Fields,
  including,
  inviting,
  joining,
  leaving,
  ruling,
} from "./lists";

export type SettingChange = GroupEventOf<typeof Type.CONFIG_CHANGE>;

/** The code that stores these fields also fetches the group's new picture. */
export function fieldsOfSetting(change: SettingChange, group: ConversationRecord): Fields {
  switch (change.subType) {
    case Type.GROUP_PARTICIPANT: {
      const joined = (change.newUsers ?? []).map(({ userNumber }) => userNumber);
      // `chatContainIDs` comes after the spread, so the member list in the event wins over
      // whatever `joining` gives for that field, even when `newUsers` is absent.
      return { ...joining(group, ...joined), chatContainIDs: change.groupParticipant };
    }
    case Type.GROUP_NAME: {
      const { groupName, groupDescription } = change;
      // The key is left out rather than set to undefined, because these fields are spread over the
      // row: a rename alone keeps the old description, while an empty one replaces it.
      return groupDescription === undefined ? { groupName } : { groupName, groupDescription };
    }
    case Type.GROUP_DESCRIPTION:
      return { groupDescription: change.groupDescription };
    case Type.GROUP_IMAGE:
      return { imageUrl: change.groupImage };
    case Type.WHO_CAN_POST:
      return { whoCanPost: change.whoCanPost };
    case Type.REMOVE_ADMIN:
      // `change.admin` holds the admins who remain, not the one removed; `toldOf` builds it that
      // way.
      return ruling(group, change.admin);
    case Type.ADD_USER_AS_ADMIN:
      return ruling(group, change.admins);
    case Type.INVITE_USER_AS_ADMIN:
      return { invitedAdmins: including(group.invitedAdmins, change.invitedAdmin) };
    case Type.ACCEPT_ADMIN_INVITE:
      // Both lists change together. Once the account is gone from `invitedAdmins`,
      // `storeGroupFields` takes the offer as settled and removes it from the chat.
      return {
        admin: including(group.admin, change.userNumber),
        invitedAdmins: excluding(group.invitedAdmins, change.userNumber),
      };
    case Type.REJECT_ADMIN_INVITE:
      return { invitedAdmins: excluding(group.invitedAdmins, change.userNumber) };
  }
}

type Setting = Extract<GroupConfigRequest, { type: typeof Type.CONFIG_CHANGE }>;

/** The change that the others are told of when `me` has asked for it. */
function toldOf(asked: Setting, group: ConversationRecord, me: string): SettingChange {
  const common = { type: asked.type, groupId: asked.groupId, from: me };
  switch (asked.subType) {
    case Type.REMOVE_ADMIN: {
      // Without a `userNumber` the asker gives up the role himself: with admins A and B, and B
      // asking, [A] is left.
      const admin = excluding(group.admin, asked.userNumber ?? me);
      return { ...common, subType: asked.subType, admin };
    }
    case Type.ACCEPT_ADMIN_INVITE:
    case Type.REJECT_ADMIN_INVITE:
      return { ...common, subType: asked.subType, userNumber: me };
    default:
      return { ...common, ...asked };
  }
}

/** What this phone changes about the group when `me` asks the server for something. */
export function fieldsOfRequest(
  asked: GroupConfigRequest,
  group: ConversationRecord,
  me: string,
): Fields {
  switch (asked.type) {
    case Type.CONFIG_CHANGE:
      // An own request is first turned into the event the others get, so one set of rules serves
      // both.
      return fieldsOfSetting(toldOf(asked, group, me), group);
    case Type.REQUEST_ADD_USER_V4:
      return inviting(group, ...asked.userNumbers);
    case Type.ON_ACCEPT_INVITE:
      return joining(group, ...asked.userNumbers);
    case Type.ADD_USERV2:
      return joining(group, me);
    case Type.REJECT_GROUP:
      return declining(group, me);
    case Type.REMOVE_JOIN_REQUEST:
      // The number is added to `removedRequests`; `pendingRequests` isn't touched here.
      return { removedRequests: including(group.removedRequests, asked.userNumber) };
    case Type.CREATE_MESSAGE:
      // A removal goes out as a message whose content is the removed member's number. Other
      // messages change nothing about the group.
      return asked.message.type === Type.REMOVE_USER
        ? leaving(group, String(asked.message.content))
        : {};
    default:
      return {};
  }
}
