/** The group engine, as the rest of the app knows it. Screens change groups through `actions`. */
import { reportTransfer } from "@/core/media/progress";
import { createFirstGroup } from "@/messaging/chats/groups";
import type { GroupEngine } from "@/messaging/engines";
import { endingOf } from "@/messaging/files/localFiles";
import { downloadMedia } from "@/messaging/media";
import { processIncomingEditMessageEvent } from "@/messaging/receive/effects/changes";
import { processIncomingReactionMessage } from "@/messaging/receive/reactions/intake";
import { resendMessage } from "@/messaging/send/send";
import { encryptForGroup, processSendingMessage } from "@/messaging/send/toGroups";
import { type MessageRecord, mediaMetaDataFrom } from "@/wire/records/message";
import { grant, sendAddRequest } from "./actions/creating";
import { followAcceptedRequest } from "./actions/following";
import { repeatDepartures } from "./actions/repeating";
import { getLink } from "./actions/settings";
import { edit } from "./actions/writing";
import * as ciphers from "./keys/ciphers";
import * as groupKeys from "./keys/groupKeys";
import { emitRemoveMessage } from "./receive/acknowledge";
import { processGroupMessages, processSingleChatAndFriend } from "./receive/batch";
import { processGroupListener } from "./receive/listener";
import { createGroupKeys } from "./receive/recordKeys";
import { addGroupBannerMessagesToDB } from "./record/banners";
import { deleteGroup, getGroupMembersDetail, updateGroup } from "./record/groups";
import { groupSealer } from "./send/sealer";
import {
  addKeyChangeMessage,
  checkAndRestoreSharedKey,
  createUserUpdateMessage,
  deleteParticipantMessagesFromGroup,
  groupKeyChangeOffline,
} from "./uncalled";

/**
 * Turns the progress of an upload into a whole percentage and passes it on with the message it
 * belongs to. The word "completed" stands for 100, and a number loses its fraction: 42.7 is
 * reported as 42, and 99.9 as 99, so rounding alone can't make an unfinished upload look finished.
 * Nothing is clamped here. A caller has to give a number on the scale of 0 to 100, since a
 * fraction such as 0.5 would come out as 0, and 120 would stay 120.
 */
function emitGroupUploadProgress(message: MessageRecord, progress: number | "completed"): void {
  const percent = progress === "completed" ? 100 : Math.trunc(progress);
  // The stage stays "uploading" even for "completed", so this report shows the end of the upload
  // by its percent alone.
  reportTransfer(message, { stage: "uploading", percent });
}

/** The ending of a fetched file's name. */
function getFileExtension(type: string, imageMetaData: unknown): string {
  // The image's metadata comes in as an unknown value, so it goes through mediaMetaDataFrom before
  // endingOf sees it. The general metadata is passed empty, which leaves the type and the image's
  // metadata as the only things from the caller that can decide the ending.
  return endingOf({ type, imageMetaData: mediaMetaDataFrom(imageMetaData), metaData: {} });
}

/** Every operation around groups, under one name. Several are messaging's own. */
export const groupService = {
  createGroupKeys,
  createFirstGroup,
  updateGroup,
  addGroupBannerMessagesToDB,
  /** An invitation is an event like any other. */
  createGroup: processGroupListener,
  processGroupListener,
  deleteGroup,
  decryptData: ciphers.decryptData,
  downloadMedia,
  processGroupMessages,
  processSingleChatAndFriend,
  groupKeyChangeOffline,
  addKeyChangeMessage,
  checkAndRestoreSharedKey,
  emitRemoveMessage,
  startProcessingMessages: processSingleChatAndFriend,
  emitGroupUploadProgress,
  // The outbox uploads whatever a row has before it sends it.
  addVideoImageVoice: processSendingMessage,
  addMultiImage: processSendingMessage,
  emitMessageToServer: processSendingMessage,
  encryptMessage: encryptForGroup,
  decryptMessage: ciphers.decryptMessage,
  processSendingMessage,
  createUserUpdateMessage,
  decryptGroupSharedKey: groupKeys.decryptGroupSharedKey,
  createGroupKey: groupKeys.createGroupKey,
  getOneTimeUseKeys: ciphers.getOneTimeUseKeys,
  generateSharedSecret: groupKeys.generateSharedSecret,
  // The server seals the key for each by itself, so an invitation carries none.
  sendAddRequest,
  encryptKey: ciphers.encryptKey,
  emitRequestUserEvent: sendAddRequest,
  emitGroupChangeAllkey: groupKeys.emitGroupChangeAllkey,
  getGroupMembersDetail,
  getGroupKey: groupKeys.getGroupKey,
  sendGroupAcceptInvitation: grant,
  emitGroupAcceptInvitationEvent: grant,
  deleteParticipantMessagesFromGroup,
  processIncomingReactionMessage,
  processIncomingEditMessageEvent,
  addEditMessage: edit,
  getFileExtension,
  resendMessage,
};

/** What messaging asks of this room. */
export const engine: GroupEngine = {
  ...groupSealer,
  addGroupBannerMessagesToDB,
  getGroupMembersDetail,
  createGroupKey: groupKeys.createGroupKey,
  emitGroupChangeAllkey: groupKeys.emitGroupChangeAllkey,
  // The engine's callers get the link inside an object under `data`, while getLink resolves with
  // the link itself, so it is wrapped here. Of the argument only chatId is used. A rejection of
  // getLink passes through to the caller, as nothing here catches it. This entry stands after the
  // spread of groupSealer, so it would win over one of the same name there.
  getGrouplink: async ({ chatId }) => ({ data: await getLink(chatId) }),
  processGroupListener,
  processGroupMessages,
  followAcceptedRequest,
  repeatDepartures,
  updateGroup,
};
