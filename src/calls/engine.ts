/** Puts the parts of a call together, and ends calls that nobody can go on with. */
import { onConcealingBegun } from "@/core/appLock";
import { EListners } from "@/core/channels";
import { onAccountLeft } from "@/core/corvel";
import type { CallEngine } from "@/core/engines/calls";
import { subscribeTo } from "@/core/events";
import { callState } from "@/core/state/calls";
import { device } from "@/device";
import { socketService } from "@/transport";
import { ECallConfigEventAction, EScoketEvents } from "@/wire/enums";
import { textFrom } from "@/wire/fields";
import { listFrom, recordFrom } from "@/wire/json";
import { answerCall, closeCall, hangUp, setCameraOff, setMuted } from "./controls";
import { endDeviceCall, listenCallNativeEvents } from "./device";
import { deviceCalls } from "./device/service";
import { initCallDurationWatch } from "./duration";
import { followCalls, ringBehindLock } from "./effects";
import { missedAtLock, releaseIncomingCall } from "./incoming";
import { runningCall } from "./lifecycle";
import { callLine, hushCall, openCallLine } from "./line";
import { newInitCall } from "./placing";
import { callNetworkQualityMonitor } from "./quality/monitor";
import { followQuality } from "./quality/poll";
import { clearCall, hearSignal, othersIn, uncoverCamera } from "./script";
import { hearControl } from "./script/heard";

/** Nothing of a call stays, be it on screen or behind the lock. */
function forgetCalls(): void {
  callState.set({ isIncomingCallData: null });
  hangUp();
  closeCall();
}

/** The account leaves, or the person in the call was blocked. Nothing of the call stays on screen. */
function hangUpOnLeaving(): void {
  subscribeTo(EListners.callListners, ({ action, type, from }) => {
    if (from !== undefined) return;
    const isLeaving = action === ECallConfigEventAction.signOutDuringACall;
    if (!isLeaving && type !== "endCallV2") return;
    // A call that waits behind the lock would ring on for nobody.
    callState.set({ isIncomingCallData: null });
    hangUp();
    if (isLeaving) closeCall();
  });
  // Another may come before the line is closed. It would ring for whoever signs in next, and name its caller.
  onAccountLeft(() => {
    forgetCalls();
    hushCall();
  });
}

/** The decoy PIN opens an account without friends: nobody calls it, and nobody talks to it. */
function forgetInDecoy(): void {
  onConcealingBegun(forgetCalls);
}

/** After each connection the server lists what still rings. A card that isn't among them is a ghost. */
function endGhosts(): void {
  socketService.listenSocketEvent(EScoketEvents.GET_PENDING_CALL, (payload) => {
    const ringing = listFrom(recordFrom(payload).data).map((it) => textFrom(recordFrom(it).id));
    const isGhost = ({ id }: { id: string }) => !ringing.includes(id);
    const { isIncomingCallData: waiting } = callState.get();
    if (waiting && isGhost(waiting)) {
      callState.set({ isIncomingCallData: null });
      missedAtLock(waiting);
    }
    const call = runningCall();
    if (call?.phase !== "incoming" || !isGhost(call)) return;
    if (call.path === "device") endDeviceCall(call, "missed");
    else clearCall(call.key, "missed", true);
  });
}

function followSystemControls(): void {
  device.systemCalls.onAction((action) => {
    const call = runningCall();
    if (action === "hangUp") hangUp();
    if (action === "toggleMicrophone") setMuted(!call?.isMuted);
    if (action === "toggleCamera") setCameraOff(!call?.isCameraOff);
  });
}

openCallLine();
deviceCalls.attachLine(callLine);
callLine.onSignal(hearSignal);
callLine.onControl(hearControl);
callLine.onControl(callNetworkQualityMonitor.hear);
followCalls();
followQuality();
hangUpOnLeaving();
forgetInDecoy();
endGhosts();
followSystemControls();
listenCallNativeEvents();
initCallDurationWatch();

export const engine: CallEngine = {
  newInitCall,
  releaseIncomingCall,
  ringBehindLock,
  missedAtLock,
  async acceptedV2(from) {
    const call = runningCall();
    if (call && othersIn(call).includes(from)) await answerCall();
  },
  getCurrentCallData() {
    const call = runningCall();
    return call && { friendID: othersIn(call) };
  },
  enableVideo: uncoverCamera,
};
