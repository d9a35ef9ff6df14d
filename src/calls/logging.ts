import { requireCurrentUser } from "@/core/account";
import { inBackground } from "@/core/debugLog";
import { prefs } from "@/core/prefs";
import { getAccurateTime, steadyTime } from "@/core/time/clock";
import { ECallType } from "@/wire/enums";
import { callDurationOf } from "@/wire/records/callLog";
import type { Call } from "./currentCall";
import { callPorts } from "./ports";

interface Telling {
  /** The other phone may know nothing of the call. A caller's notice is sent in any case. */
  isLost?: boolean;
}

interface LoggedCall extends Pick<Call, "id" | "isOutgoing" | "isAudio" | "since"> {
  participants: readonly [Pick<Call["participants"][0], "person">, ...unknown[]];
}

async function noteAndLog(call: LoggedCall, { isLost = false }: Telling): Promise<void> {
  const account = requireCurrentUser();
  const startedAt = call.since ?? getAccurateTime();
  const length = call.since === null ? 0 : steadyTime() - call.since;
  const [{ person }] = call.participants;
  const [from, to] = call.isOutgoing ? [account, person.userNumber] : [person.userNumber, account];
  const note = {
    id: call.id || crypto.randomUUID(),
    status: call.since === null ? ECallType.MISSED : ECallType.COMPLETE,
    isOutgoing: call.isOutgoing,
    isLost,
    isAudioCall: call.isAudio,
    from,
    to,
    startTime: startedAt,
    duration: { ...callDurationOf(length), startCallTime: call.since },
  };
  prefs.callLogData.set([...prefs.callLogData.get(), note]);
  await callPorts.processStoredCallLogs();
}

/** Notes an ended call at once, and then writes it down. Its note stays until that is done, and whoever has to hear of it does. */
export function logCall(call: LoggedCall, telling: Telling = {}): void {
  inBackground("Logging a call", noteAndLog(call, telling));
}
