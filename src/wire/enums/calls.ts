import { enumeration, type ValueOf } from "../enumeration";

/** The state of a call record. */
export const ECallType = enumeration("PENDING", "ACCEPTED", "COMPLETE", "MISSED");
export type ECallType = ValueOf<typeof ECallType>;

export const ECALLEVENTS = enumeration("INCOMING", "OUTGOING");
export type ECALLEVENTS = ValueOf<typeof ECALLEVENTS>;

export const ECallConfigEventAction = enumeration(
  "userBusy",
  "userOnOtherCall",
  "callFinished",
  "closeCallModal",
  "signOutDuringACall",
);
export type ECallConfigEventAction = ValueOf<typeof ECallConfigEventAction>;
