import { ECallConfigEventAction } from "@/wire/enums";
import type { IncomingControl } from "@/wire/socket/calls";
import type { Call, CallEnd } from "../currentCall";
import { runningCall, updateCall, updateParticipant } from "../lifecycle";
import { clearCall, offerAgain, othersIn } from ".";
import { dropAfterShowing, dropParticipant } from "./participants";

const {
  callFinished,
  callUiShowed,
  micToggle,
  reconnectingCall,
  userBusy,
  userNotAnsweringCall,
  userOnOtherCall,
  videoToggle,
} = ECallConfigEventAction;

/** What it means for this phone that the other side has hung up. */
function endOf({ isOutgoing, since, phase }: Call, isElsewhere: boolean | undefined): CallEnd {
  if (isElsewhere) return "elsewhere";
  if (since !== null) return "finished";
  if (isOutgoing) return "notAnswered";
  return phase === "incoming" ? "missed" : "failed";
}

/** Acts on what the other people in this very call say, and on nobody else. */
export function hearControl({ action, from, id, data }: IncomingControl): void {
  const call = runningCall();
  if (call?.path !== "script" || id !== call.id || !othersIn(call).includes(from)) return;
  const { key } = call;
  const isPair = call.participants.length === 1;
  const isEnabled = data?.isEnabled === true;
  switch (action) {
    case callUiShowed:
      if (!isPair) updateParticipant(key, from, { state: "ringing" });
      else if (call.phase === "calling") updateCall(key, { phase: "ringing" });
      // One of the two phones is back on the line.
      else if (!call.isOutgoing && call.phase !== "connected") offerAgain(call);
      break;
    case userBusy:
      if (isPair) clearCall(key, "busy", true);
      else dropAfterShowing(from, "busy");
      break;
    case userOnOtherCall:
      if (isPair) clearCall(key, "onAnotherCall", true);
      else dropAfterShowing(from, "onAnotherCall");
      break;
    case callFinished:
      if (isPair) clearCall(key, endOf(call, data?.isElsewhere), true, data?.isForgotten);
      else dropParticipant(key, from);
      break;
    case userNotAnsweringCall:
      if (data?.userNumber) dropAfterShowing(data.userNumber, "notResponding");
      break;
    // The messages about microphone and camera mean opposite things by the same value.
    case micToggle:
      updateParticipant(key, from, { isMuted: !isEnabled });
      break;
    case videoToggle:
      updateParticipant(key, from, { isCameraOff: isEnabled });
      break;
    case reconnectingCall:
      // A call that still rings would lose its "Accept".
      if (call.since !== null) updateCall(key, { phase: "reconnecting" });
      break;
  }
}
