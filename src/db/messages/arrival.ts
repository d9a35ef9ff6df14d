import { createChatID } from "@/wire/chatId";
import { EGroupTypes, EMsgTypes } from "@/wire/enums";
import type { MessageRecord } from "@/wire/records/message";

const COUNTED_TYPES = new Set<string>([
  EMsgTypes.text,
  EMsgTypes.image,
  EMsgTypes.multiImages,
  EMsgTypes.video,
  EMsgTypes.voice,
  EMsgTypes.acceptedCall,
  EMsgTypes.missedCall,
  EMsgTypes.addedByInviteLink,
  EMsgTypes.sentYouInvitationLink,
  EMsgTypes.addedByQRCode,
  EMsgTypes.sentYouQRCode,
  EMsgTypes.shareContact,
  EMsgTypes.groupLink,
  EMsgTypes.screenShot,
  EMsgTypes.screenRecording,
  EMsgTypes.file,
  EMsgTypes.vemmoMediaFile,
  EMsgTypes.sticker,
  EMsgTypes.marketing,
  EGroupTypes.ADD_USER,
  EGroupTypes.REQUEST_ADD_USER,
  EGroupTypes.CREATE_GROUP,
  EGroupTypes.REQUEST_TO_JOIN_GROUP,
  EGroupTypes.INVITE_USER_AS_ADMIN,
]);

const STILL_TYPES = new Set<string>([
  EMsgTypes.bubbleMessageSetting,
  EMsgTypes.offlineLock,
  EMsgTypes.chatLockOnSSMsg,
  EMsgTypes.screenShotProtection,
  EGroupTypes.REMOVE_USER,
]);

export function canBeUnread(type: string): boolean {
  return COUNTED_TYPES.has(type);
}

export function movesChatUp(type: string): boolean {
  return !STILL_TYPES.has(type);
}

interface Circumstances {
  account: string;
  isChatOpen: boolean;
  callNotMissed: boolean;
}

/** Whether a new message counts as read, and whether its chat gets a dot. */
export function arrivalFlags(
  { user, type, conversationId }: Pick<MessageRecord, "user" | "type" | "conversationId">,
  { account, isChatOpen, callNotMissed }: Circumstances,
): Pick<MessageRecord, "renderTime" | "dotBadge"> {
  if (user === account) {
    return { renderTime: true, dotBadge: conversationId === createChatID(account, account) };
  }
  if (isChatOpen) return { renderTime: true, dotBadge: false };
  const isAnsweredCall = type === EMsgTypes.acceptedCall && callNotMissed;
  return {
    renderTime: isAnsweredCall || !canBeUnread(type),
    dotBadge: type === EMsgTypes.reaction,
  };
}

/** By the phone's own calendar. A chat's first message starts a day too. */
export function startsAnotherDay(time: string, previousTime: string | undefined): boolean {
  const dayOf = (moment: string) => new Date(Number(moment)).toDateString();
  return previousTime === undefined || dayOf(time) !== dayOf(previousTime);
}
