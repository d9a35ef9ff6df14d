import { ECallType } from "../enums";
import {
  type RecordOf,
  readFields,
  textFrom,
  timeFrom,
  userNumberFrom,
  userNumbersFrom,
} from "../fields";
import { isOn } from "../json";

/** What is reported of a call, in part by the other's phone. */
const REPORTED = {
  /** The call's id, the same on both sides. */
  id: textFrom,
  /** The two parties, the owner first. */
  callContainIDs: userNumbersFrom,
  caller: userNumberFrom,
  callerName: textFrom,
  callerProfileImage: textFrom,
  receiver: userNumberFrom,
  receiverName: textFrom,
  /** `created` of the call's message in the chat, which may have a fraction there (`idOfNote`). */
  dateAdded: timeFrom,
  isAudioCall: isOn,
  status: textFrom,
  isLogFor: userNumberFrom,
  isLogSeen: isOn,
};

export type ReportedCall = RecordOf<typeof REPORTED>;

export interface CallLogRecord extends ReportedCall {
  // No report says these, so whoever makes a record does.
  logId: string;
}

/** A call as the call engine, the server and a call message report it: the caller is in `from`. */
export type CallLogInput = {
  readonly [Name in Exclude<keyof ReportedCall, "caller"> | "from"]?: unknown;
};

/** How long two people have talked, as a call's notice says it. */
export function callDurationOf(milliseconds: number) {
  const seconds = Math.max(0, Math.floor(milliseconds / 1000));
  return {
    secs: seconds % 60,
    mins: Math.floor(seconds / 60) % 60,
    hours: Math.floor(seconds / 3600),
  };
}

export function toCallLog(input: CallLogInput): ReportedCall {
  return readFields(REPORTED, { ...input, caller: input.from });
}

/** Somebody called and the owner didn't answer. */
export function isMissedIncoming(call: ReportedCall): boolean {
  return call.status === ECallType.MISSED && call.caller !== call.isLogFor;
}
