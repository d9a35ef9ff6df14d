/**
 * What a push tells a phone: all of it text, and never a message's words. The server writes it, the
 * service worker makes a notification of it, and a tap brings it to the app.
 */
import { type EConvoType, EGroupTypes, EMsgTypes, EPushTypes } from "./enums";

const IN_PAIR = new Map<string, EPushTypes>([
  [EMsgTypes.addedByQRCode, EPushTypes.QrCode],
  [EMsgTypes.addedByInviteLink, EPushTypes.InvitationLink],
  [EMsgTypes.screenShot, EPushTypes.ChatScreenShot],
  [EMsgTypes.screenRecording, EPushTypes.ChatScreenRecording],
  [EMsgTypes.vemmoMediaFile, EPushTypes.vemmoMediaFile],
  [EMsgTypes.reaction, EPushTypes.Reaction],
]);

const IN_GROUP = new Map<string, EPushTypes>([
  [EMsgTypes.screenShot, EPushTypes.GroupScreenShot],
  [EMsgTypes.screenRecording, EPushTypes.GroupScreenRecording],
  [EGroupTypes.REQUEST_ADD_USER_V4, EPushTypes.GroupCreated],
  [EGroupTypes.ADD_USERV2, EPushTypes.GroupRequestAccepted],
  [EMsgTypes.reaction, EPushTypes.GroupReaction],
  [EGroupTypes.INVITE_USER_AS_ADMIN, EPushTypes.inviteUserAsAdmin],
]);

/** As what a message in the chat of two is announced. */
export const pushTypeInPair = (type: string) => IN_PAIR.get(type) ?? EPushTypes.Message;

/** The kind of push that announces a group's message to somebody. */
export function pushTypeInGroup(type: string, isMentioned = false): EPushTypes {
  if (isMentioned) return EPushTypes.GroupMention;
  return IN_GROUP.get(type) ?? EPushTypes.GroupMessage;
}

type Flag = "true" | "false";

interface Addressed {
  /** The account that the push is for. */
  to: string;
}

/** Leads to a chat. */
interface ToChat {
  chatId: string;
  /** By which the app finds the chat. */
  pushToken: string;
  /** The person or the group; empty where it is to stay unnamed. */
  title: string;
}

export interface MessagePush extends Addressed, ToChat {
  type: EPushTypes;
}

export interface CallPush extends Addressed {
  type: "call";
  id: string;
  from: string;
  /** Empty where the caller is to stay unnamed. */
  callerName: string;
  isAudioCall: Flag;
  /** JSON. */
  caller: string;
  /** In milliseconds. */
  dateAdded: string;
  pushToken: string;
}

/** The call rings no more. */
export interface CallOverPush extends Addressed, ToChat {
  type: "callOver";
  id: string;
  isAudioCall: Flag;
  /** False when another phone of the account has answered or declined. */
  isMissed: Flag;
}

/** The account has moved to another phone. */
export interface DeviceChangePush extends Addressed {
  type: typeof EConvoType.DEVICE_CHANGED;
  _from: string;
  _to: string;
  isDeleteData: Flag;
  /** The other phone. */
  udid: string;
}

/**
 * The account's chats go from this phone. What its notifications have said of them goes at once, in silence: the end of a
 * call takes those with the call's id as their tag, and an empty tag stands for all. The workers of earlier releases
 * would announce a type that they don't know as a new message.
 */
export const erasurePush = (to: string): CallOverPush => ({
  ...{ type: "callOver", id: "", to, isAudioCall: "false", isMissed: "false" },
  ...{ chatId: "", pushToken: "", title: "" },
});

export type PushData = MessagePush | CallPush | CallOverPush | DeviceChangePush;

/** A browser's subscription, as JSON: what the app calls its push token. */
export interface PushAddress {
  endpoint: string;
  keys: { p256dh: string; auth: string };
}

/** What the service worker may show, and in which words. Without it, it shows nothing. */
export interface PushGuide {
  account: string;
  /** Texts by the type of the push, and some by a name of their own. */
  words: Record<string, string>;
}
