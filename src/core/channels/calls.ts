import { ECALLEVENTS } from "@/wire/enums";
import type { FriendProfile } from "@/wire/records/friend";
import type { MessageDraft } from "@/wire/records/message";
import { channel } from "../events";

export interface CallEvent {
  /** A member of `ECallConfigEventAction`. */
  action?: string;
  type?: string;
  /** The server's id of the call that the event is about. */
  id?: string;
  from?: string;
  to?: string;
  data?: unknown;
}

/** What somebody who didn't answer is left: a video, or a text that has yet to be written. */
export interface CallFollowUp {
  type: "Message" | "Video";
  voiceData: unknown;
}

export type IncomingCallData = {
  otherUser: { userNumber: string; userName: string; imageUrl: string };
  isAudioCall: boolean;
  friendId: string;
  isReceivingCall: true;
  id: string;
  /** Only a call that the device's call service runs has one. */
  callerOffer?: string | undefined;
};

export const incomingCallChannel = channel<IncomingCallData>(ECALLEVENTS.INCOMING);

export interface GroupCallRoom {
  audio: boolean;
  video: boolean;
  roomName: string;
  /** Everyone in the call, and how each of them stands. */
  callContainIDs: string[];
  connected: string[];
  disconnected: string[];
  ringing: string[];
  creator: string;
  incoming: boolean;
}

export const callChannels = {
  groupCallListners: channel<{ showModal: true; room: GroupCallRoom } | { endCall: true }>(
    "groupCallListners",
  ),
  peerCall: channel<unknown>("peerCall"),
  peerToMediaSoup: channel<unknown>("peerToMediaSoup"),
  rejectedCall: channel<unknown>("rejectedCall"),
  inCallMessageNotification: channel<{ message: MessageDraft; friend: FriendProfile }>(
    "inCallMessageNotification",
  ),
  callLogsListener: channel("callLogsListener"),
  callNotAnswredListner: channel<CallFollowUp>("callNotAnswredListner"),
  callListners: channel<CallEvent>("callListners"),
};
