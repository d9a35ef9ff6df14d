import { listFrom } from "@/wire/json";
import { callDurationOf } from "@/wire/records/callLog";
import type { IncomingCallRecord, Settings } from "../types";

const KEY = "callLogData";

interface Ended {
  call: IncomingCallRecord;
  /** Server time at which it rang. */
  rangAt: number;
  /** Milliseconds of talk; undefined for a call that nobody answered. */
  talkedFor: number | undefined;
  /** The other phone had vanished, and may know nothing of the call any more. */
  isLost: boolean;
}

/** Notes an incoming call for the app, which logs it. Outgoing ones the app logs by itself. */
export function noteCall(settings: Settings, { call, rangAt, talkedFor, isLost }: Ended): void {
  const note = {
    id: call.id,
    status: talkedFor === undefined ? "missed" : "completed",
    isOutgoing: false,
    isLost,
    isAudioCall: call.isAudioCall,
    from: call.from,
    to: call.to,
    startTime: rangAt,
    duration: callDurationOf(talkedFor ?? 0),
  };
  settings.setSetting(KEY, JSON.stringify([...listFrom(settings.getSetting(KEY)), note]));
}
