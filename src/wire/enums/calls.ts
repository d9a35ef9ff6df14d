import { enumeration, type ValueOf } from "../enumeration";

/** The state of a call record, in the words of the device's call service, which the logs keep. */
export const ECallType = {
  PENDING: "pending",
  ACCEPTED: "accepted",
  COMPLETE: "completed",
  MISSED: "missed",
} as const;
export type ECallType = ValueOf<typeof ECallType>;

export const ECALLEVENTS = enumeration("INCOMING", "OUTGOING");
export type ECALLEVENTS = ValueOf<typeof ECALLEVENTS>;

export const ECallConfigEventAction = enumeration(
  "userBusy",
  "userOnOtherCall",
  "callFinished",
  "callUiShowed",
  // The callee has pressed "Accept", and the phone may still have to open its microphone.
  "callAccepted",
  "micToggle",
  "videoToggle",
  "userNotAnsweringCall",
  "networkQuality",
  "reconnectingCall",
  // These two never leave the phone.
  "closeCallModal",
  "signOutDuringACall",
);
export type ECallConfigEventAction = ValueOf<typeof ECallConfigEventAction>;

/** What WebRTC's statistics call a candidate that was found in this way. */
export const EICECANDIDATETYPE = { STUN: "srflx", TURN: "relay", LOCAL: "host" } as const;
export type EICECANDIDATETYPE = ValueOf<typeof EICECANDIDATETYPE>;

/** What a server for group calls sends. */
export const EGroupCallEvents = enumeration(
  "NEW_USER_ADDED_IN_CALL",
  "REQUEST_TO_JOIN_CALL",
  "GROUP_ACTIVE_CALL",
  "PEER_REQUEST",
  "CONNECT_TO_EXISTING_CALL",
  "PEER_CALL",
  "END_GROUP_CALL",
  "REJECT_CALL",
);
export type EGroupCallEvents = ValueOf<typeof EGroupCallEvents>;
