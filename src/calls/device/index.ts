/** A call that the device's call service runs. The app places it, follows its reports and logs it. */
import { currentUserNumber } from "@/core/account";
import { inBackground } from "@/core/debugLog";
import { emitModalData } from "@/core/modals";
import type { DeviceCallEnd, DeviceCallEvent } from "@/device";
import { onceRunOut } from "@/device/shared/runOut";
import { ECallConfigEventAction } from "@/wire/enums";
import type { Call, CallEnd, CallPerson } from "../currentCall";
import { beginCall, endCall, runningCall, updateCall, updateParticipant } from "../lifecycle";
import { hushCall } from "../line";
import { logCall } from "../logging";
import { callPorts } from "../ports";
import { callSignalEmitter, newCallToken } from "../signals";
import { addDebugLog } from "./debugLog";
import { deviceCalls } from "./service";

const UNANSWERED_MS = 30_000;

let stopWaiting = () => {};

const deviceCall = () => {
  const call = runningCall();
  return call?.path === "device" ? call : undefined;
};

export function startNewCall(person: CallPerson, isAudio: boolean): void {
  const call = beginCall({ person, isAudio, path: "device" });
  if (!call) return;
  stopWaiting = onceRunOut(UNANSWERED_MS, () => endDeviceCall(call, "notAnswered"));
  deviceCalls.startOutGoingCall({
    to: person.userNumber,
    from: currentUserNumber(),
    isAudioCall: isAudio,
    pushId: newCallToken(),
  });
}

export function ringDeviceCall(
  person: CallPerson,
  { isAudioCall, id, callerOffer }: { isAudioCall: boolean; id: string; callerOffer: string },
): void {
  if (!beginCall({ person, isAudio: isAudioCall, path: "device", incomingId: id })) return;
  const [from, to] = [person.userNumber, currentUserNumber()];
  deviceCalls.receiveCall({ id, from, to, isAudioCall, callerOffer });
}

/**
 * Said as "Accept" is pressed: the phone may have to ask for its microphone, and is slow to open it, and the
 * caller would meanwhile hear that nobody answers.
 */
export function sayAccepted({ id, participants: [{ person }] }: Call): void {
  const action = ECallConfigEventAction.callAccepted;
  callSignalEmitter.onConfigChange({ id, action, to: person.userNumber });
}

/** Incoming calls are noted by the service, which also knows of those that the app has missed. */
function finish(call: Call, end: CallEnd): void {
  stopWaiting();
  const ended = endCall(call.key, end);
  if (!ended) return;
  // Without an id nobody's phone was asked yet.
  if (ended.isOutgoing && ended.id) logCall(ended);
}

/** The person has ended the call here, whatever the service makes of it. */
export function endDeviceCall(call: Call, end: CallEnd): void {
  finish(call, end);
  hushCall();
  if (end === "declined") deviceCalls.onRejectCall();
  else deviceCalls.endCall();
}

/** This device can't take the call, and the account's others ring on. */
export function leaveDeviceCall(call: Call): void {
  finish(call, "declined");
  hushCall();
  deviceCalls.leaveCall();
}

function endOf({ phase, since }: Call, reason: DeviceCallEnd): CallEnd {
  if (reason !== "hungUp") return reason;
  if (since !== null) return "finished";
  return phase === "calling" || phase === "ringing" ? "notAnswered" : "failed";
}

function explainSlowLine(): void {
  const callBack = () => emitModalData("SlowInternetModal", false);
  emitModalData("SlowInternetModal", true, { callBack });
}

/** The reports of the service, in the store that the screens draw. */
function follow(event: DeviceCallEvent): void {
  if (event.type === "addDebugLog") {
    addDebugLog(event.data);
    return;
  }
  const call = deviceCall();
  if (event.type === "callEnded") {
    if (call) finish(call, endOf(call, event.reason));
    inBackground("Logging calls", callPorts.processStoredCallLogs());
    return;
  }
  if (!call) return;
  const { key } = call;
  const [{ person }] = call.participants;
  switch (event.type) {
    case "callId":
      updateCall(key, { id: event.id });
      break;
    case "ringing":
      // The other phone says so again when it is back on the line, perhaps after it was answered.
      if (call.phase === "calling") updateCall(key, { phase: "ringing" });
      break;
    case "acceptedByReceiver":
    case "accepted":
      stopWaiting();
      updateCall(key, { phase: "connecting" });
      break;
    case "outgoingLocalPreview":
    case "localStreamAdded":
      updateCall(key, { ownStream: event.stream });
      break;
    case "streamAdded":
      updateParticipant(key, person.userNumber, { stream: event.stream });
      break;
    case "AudioToggled":
      updateParticipant(key, person.userNumber, { isMuted: !event.data });
      break;
    case "VideoToggled":
      updateParticipant(key, person.userNumber, { isCameraOff: !event.data });
      break;
    case "onGoingCallTimer":
      updateCall(key, { phase: "connected", since: event.connectionTime });
      break;
    case "slowInternetConnection":
      explainSlowLine();
      break;
    case "reconnectingCall":
      updateCall(key, { phase: event.status ? "reconnecting" : "connected" });
      break;
  }
}

export const listenCallNativeEvents = () => deviceCalls.listen(follow);
