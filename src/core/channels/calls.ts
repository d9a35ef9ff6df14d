import { ECALLEVENTS } from "@/wire/enums";
import type { FriendProfile } from "@/wire/records/friend";
import type { MessageDraft } from "@/wire/records/message";
import { channel } from "../events";

export interface CallEvent {
  /** A member of `ECallConfigEventAction`. */
  action?: string;
  type?: string;
  from?: string;
  to?: string;
  data?: unknown;
}

/** What was recorded for somebody who didn't answer. */
export interface CallFollowUp {
  type: "VoiceMail" | "Video";
  voiceData: unknown;
}

export type IncomingCallData = {
  otherUser: { userNumber: string; userName: string; imageUrl: string };
  isAudioCall: boolean;
  friendId: string;
  isReceivingCall: true;
  id: string;
};

export const incomingCallChannel = channel<IncomingCallData>(ECALLEVENTS.INCOMING);

export const callChannels = {
  inCallMessageNotification: channel<{ message: MessageDraft; friend: FriendProfile }>(
    "inCallMessageNotification",
  ),
  callLogsListener: channel("callLogsListener"),
  callNotAnswredListner: channel<CallFollowUp>("callNotAnswredListner"),
  callListners: channel<CallEvent>("callListners"),
};
