import { inBackground } from "@/core/debugLog";
import { getAccurateTime } from "@/core/time/clock";
import { ECallType } from "@/wire/enums";
import { callDurationOf } from "@/wire/records/callLog";
import type { Call } from "./currentCall";
import { emitCallLog } from "./records";

/** Writes an ended call down, with its length. */
export function logCall(call: Call, { isSent }: { isSent: boolean }): void {
  const now = getAccurateTime();
  const startedAt = call.since ?? now;
  const [{ person }] = call.participants;
  const ended = {
    id: call.id || crypto.randomUUID(),
    status: call.since === null ? ECallType.MISSED : ECallType.COMPLETE,
    isOutgoing: call.isOutgoing,
    isAudioCall: call.isAudio,
    startTime: String(startedAt),
    duration: { ...callDurationOf(now - startedAt), startCallTime: call.since },
  };
  inBackground("Logging a call", emitCallLog(ended, person.userNumber, { isSent }));
}
