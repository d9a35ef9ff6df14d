/**
 * What a call does to the phone around it. All of that follows from the call's phase alone, so it
 * ends with the call.
 */
import { plainAlerts } from "@/core/alerts";
import { isAppLocked, isEmptyAppOpen, subscribeToLock } from "@/core/appLock";
import { EListners, type IncomingCallData } from "@/core/channels";
import { emitLocalEvent } from "@/core/events";
import { emitModalData } from "@/core/modals";
import { callState } from "@/core/state/calls";
import { translateText } from "@/core/texts";
import { device } from "@/device";
import { ECallConfigEventAction } from "@/wire/enums";
import { callKeepService } from "./callKeep";
import { type Call, type CallEnd, currentCall } from "./currentCall";
import { type HeardCall, tellOfMissedCall, tellOfRinging } from "./outside";
import { callSignalEmitter } from "./signals";
import {
  playConnectingSound,
  playEndBusySound,
  playIncomongRingBack,
  playOutgoingRingBack,
  stopConnectingSound,
  stopIncomingRingBack,
  stopOutgoingRingBack,
} from "./sounds";

const BUSY: readonly (CallEnd | null)[] = ["busy", "onAnotherCall"];
/** Ends without a sound, since nobody here has heard the call begin. */
const SILENT: readonly (CallEnd | null)[] = ["elsewhere", "missed", "declined"];

const isWaiting = (call: Call | null) => call?.phase === "calling" || call?.phase === "ringing";
const isTalking = (call: Call | null) =>
  ["connecting", "connected", "reconnecting"].includes(call?.phase ?? "");
const isHere = (call: Call | null) => isWaiting(call) || isTalking(call);

let stopTelling = () => {};

/** Without a call it falls silent. */
function ring(call?: HeardCall): void {
  stopTelling();
  stopTelling = call ? tellOfRinging(call) : () => {};
  if (call) {
    // A voice note that was started since the call came would keep the ringtone away.
    emitLocalEvent(EListners.audio_message_listner, "");
    playIncomongRingBack();
    device.vibration.smallVibrate("incomingCall");
  } else {
    void stopIncomingRingBack();
    device.vibration.stop();
  }
}

/** The lock tells of a call without saying whose it is. In a decoy nobody may hear of it. */
export function ringBehindLock(call: IncomingCallData): void {
  const isWaitingHere = () => callState.get().isIncomingCallData === call;
  if (isEmptyAppOpen() || !isWaitingHere()) return;
  const { id, friendId: to, isAudioCall: isAudio } = call;
  ring({ id, from: to, isAudio });
  callSignalEmitter.onConfigChange({ id, action: ECallConfigEventAction.callUiShowed, to });
  const unsubscribe = callState.subscribe(() => {
    if (isWaitingHere()) return;
    unsubscribe();
    if (currentCall.get()?.phase !== "incoming") ring();
  });
}

/** The caller hears the other phone ring only when it does. */
function soundToCaller(phase: Call["phase"] | undefined): void {
  if (phase === "calling") playConnectingSound();
  else stopConnectingSound();
  if (phase === "ringing") playOutgoingRingBack();
  else stopOutgoingRingBack();
}

const heard = ({ id, isAudio, participants: [{ person }] }: Call): HeardCall => ({
  id,
  isAudio,
  from: person.userNumber,
});

function react(before: Call | null, now: Call | null): void {
  const isIncoming = now?.phase === "incoming";
  // What is open stays as it is under the call: an unsent photo, a recording, a half-written name.
  if (isIncoming !== (before?.phase === "incoming")) ring(isIncoming ? heard(now) : undefined);
  if (now?.phase !== before?.phase) soundToCaller(now?.phase);

  if (now && isHere(now) && !isHere(before)) {
    emitLocalEvent(EListners.callListners, { type: now.isOutgoing ? "outgoingCall" : "accepted" });
    callKeepService.startCall(now);
  }
  // Only while the microphone is open does every browser name its outputs.
  if (now?.ownStream && !before?.ownStream) callKeepService.followRoutes();
  if (now?.since && !before?.since) device.vibration.smallVibrate("doubleKeyTap");
  if (now?.phase !== "ended" || before?.phase === "ended") return;
  callKeepService.EndCall();
  emitModalData("AvailableMediaModal", false);
  if (now.end === "missed") tellOfMissedCall(heard(now));
  if (now.end === "noMedia") plainAlerts.show(translateText("CALL_MEDIA_UNAVAILABLE"));
  if (!SILENT.includes(now.end)) void playEndBusySound(BUSY.includes(now.end));
}

export function followCalls(): void {
  let before = currentCall.get();
  currentCall.subscribe(() => {
    const now = currentCall.get();
    const last = before;
    before = now;
    // A call that takes the place of an ended one has no past.
    react(last?.key === now?.key ? last : null, now);
  });
  subscribeToLock(() => {
    const now = currentCall.get();
    if (now && isHere(now)) callKeepService.showCall(now);
    // The choice of where the call is heard would lie over the lock as well.
    if (isAppLocked()) emitModalData("AvailableMediaModal", false);
  });
  device.callMedia.onAudioRoutesChanged(callKeepService.followRoutes);
  // The other side hears nothing, while the call looks as ever. It may go on at the lock.
  device.callMedia.onMediaLost(() => plainAlerts.show(translateText("CALL_MEDIA_UNAVAILABLE")));
}
