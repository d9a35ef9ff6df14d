import { enumeration, type ValueOf } from "../enumeration";

/** The state of a call record. */
/** In the words of the device's call service, which the logs keep. */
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
  "closeCallModal",
  "signOutDuringACall",
);
export type ECallConfigEventAction = ValueOf<typeof ECallConfigEventAction>;
