/** A call that the app runs itself, with its signals over the socket. */
import { isAppLocked } from "@/core/appLock";
import { writeLogToFile } from "@/core/debugLog";
import type { PeerState } from "@/device";
import { onceRunOut } from "@/device/shared/runOut";
import { ECallConfigEventAction, ECallType, EScoketEvents } from "@/wire/enums";
import { type IncomingSignal, openedCallShape } from "@/wire/socket/calls";
import { isAccepted } from "@/wire/socket/replies";
import { checked } from "@/wire/socket/shapes";
import type { Call, CallEnd, CallPerson } from "../currentCall";
import {
  beginCall,
  endCall,
  isRunning,
  runningCall,
  updateCall,
  updateParticipant,
} from "../lifecycle";
import { callLine, hushCall } from "../line";
import { logCall } from "../logging";
import { activeCallRecord, callSignalEmitter, newCallToken } from "../signals";
import { createPeers, type Peers } from "./peers";

/** From the ring to the first sound, on both sides. */
const UNANSWERED_MS = 50_000;
/** How long the phones look for a new way to each other, as after a change from WLAN to mobile data. */
const SEEKS_FOR_MS = 30_000;
const SEEKS_EVERY_MS = 3000;
/** How long the other phone may still say something, once the browser has given up. */
const FAILED_MS = 2000;

const { callUiShowed, micToggle, userBusy, videoToggle } = ECallConfigEventAction;

interface Engine {
  key: number;
  peers: Peers;
  stopWaiting(): void;
  /** These run while the connection is lost. */
  seeking?: ReturnType<typeof setInterval> | undefined;
  lost?: ReturnType<typeof setTimeout>;
  failing?: ReturnType<typeof setTimeout>;
  /** The camera is off until the PIN is entered, and not by the person's choice. */
  isCovered?: boolean;
}

let engine: Engine | undefined;

/** The connections of the call, while it runs in this way. */
export const peersOf = (key: number) => (engine?.key === key ? engine.peers : undefined);

export const othersIn = ({ participants }: Call) =>
  participants.map(({ person }) => person.userNumber);

function start(call: Call): Engine {
  const { key, isAudio, isOutgoing } = call;
  const peers = createPeers(isAudio, {
    onStream: (userNumber, stream) => updateParticipant(key, userNumber, { stream, state: "" }),
    onState: (_userNumber, state) => followState(key, state),
  });
  const end = isOutgoing ? "notAnswered" : "missed";
  const stopWaiting = onceRunOut(UNANSWERED_MS, () => clearCall(key, end));
  engine = { key, peers, stopWaiting };
  return engine;
}

function tellOthers(call: Call, action: ECallConfigEventAction, isEnabled: boolean): void {
  for (const to of othersIn(call)) {
    callSignalEmitter.onConfigChange({ id: call.id, action, to, data: { isEnabled } });
  }
}

function stopSeeking(running: Engine): void {
  clearInterval(running.seeking);
  clearTimeout(running.lost);
  clearTimeout(running.failing);
  running.seeking = undefined;
}

/** Only the side that was called offers, so that two offers never meet. */
function seek(): void {
  const call = runningCall();
  if (call && !call.isOutgoing && callLine.isUp()) offerAgain(call);
}

function followState(key: number, state: PeerState): void {
  const call = runningCall();
  if (engine?.key !== key || call?.key !== key) return;
  clearTimeout(engine.failing);
  if (state === "connected") {
    stopSeeking(engine);
    engine.stopWaiting();
    updateCall(key, { phase: "connected", since: call.since ?? callLine.now() });
    // Tells what was switched off before the other side could hear of it.
    if (call.isMuted) tellOthers(call, micToggle, false);
    if (call.isCameraOff && !call.isAudio) tellOthers(call, videoToggle, true);
  } else {
    const giveUp = () => clearCall(key, "failed");
    updateCall(key, { phase: "reconnecting" });
    if (state === "failed") engine.failing = setTimeout(giveUp, FAILED_MS);
    if (call.since === null) return;
    if (!engine.seeking) {
      engine.lost = setTimeout(giveUp, SEEKS_FOR_MS);
      engine.seeking = setInterval(seek, SEEKS_EVERY_MS);
    }
    seek();
  }
}

function sayGoodbye(call: Call, end: CallEnd): void {
  const { id } = call;
  hushCall();
  if (!id) return;
  const status = call.since === null ? ECallType.MISSED : ECallType.COMPLETE;
  callLine.tell(EScoketEvents.UPDATE_CALL_STATUS, { status, id });
  callLine.tell(EScoketEvents.DELETE_CURRENT_CALL_RECORD, { callID: id });
  for (const to of othersIn(call)) {
    if (end === "notAnswered") callSignalEmitter.emitEnd(id, to);
    callSignalEmitter.emitEnd(id, to, end === "notAnswered");
  }
}

/** Ends the call on this device, and tells nobody: the account's others ring on. */
export function leaveCall(key: number, end: CallEnd): Call | undefined {
  const call = endCall(key, end);
  if (call && engine?.key === key) {
    engine.stopWaiting();
    stopSeeking(engine);
    engine.peers.close();
    engine = undefined;
  }
  return call;
}

/** Ends the call, once. `isHeard`: the other side has done so already. `isForgotten`: it can't log the call. */
export function clearCall(key: number, end: CallEnd, isHeard = false, isForgotten = false): void {
  const isLost = isForgotten || runningCall()?.phase === "reconnecting";
  const call = leaveCall(key, end);
  if (!call) return;
  if (!isHeard) sayGoodbye(call, end);
  const hasBegun = call.id !== "" || end !== "noMedia";
  // Phones that were off, or were killed in the call, learn of it from the notice. A phone that has
  // only rung, and has no line, may not know that another device has answered.
  const isSure = call.since !== null || callLine.isUp();
  const mayBeUnknown = isLost || (!isHeard && isSure);
  if (hasBegun && end !== "elsewhere") logCall(call, { isLost: mayBeUnknown });
}

/** Behind the lock a video call begins without the own picture. */
const beginsCovered = ({ isAudio }: Call) => !isAudio && isAppLocked();

async function openMedia(call: Call, running: Engine, isOnlyDevice = true): Promise<boolean> {
  const own = await running.peers.openMedia();
  if (!isRunning(call.key)) return false;
  if (!own) {
    if (isOnlyDevice) clearCall(call.key, "noMedia");
    else leaveCall(call.key, "noMedia");
    return false;
  }
  // Microphone or camera may have been turned off while they opened.
  const { isMuted, isCameraOff: wasTurnedOff } = runningCall() ?? call;
  running.isCovered = !wasTurnedOff && beginsCovered(call);
  const isCameraOff = wasTurnedOff || running.isCovered;
  own.setCamera(!isCameraOff);
  own.setMicrophone(!isMuted);
  return updateCall(call.key, { ownStream: own, isCameraOff });
}

/** The permissions are there already. */
export async function placeScriptCall(person: CallPerson, isAudio: boolean): Promise<void> {
  const call = beginCall({ person, isAudio, path: "script" });
  if (!call) return;
  const { key } = call;
  const running = start(call);
  const pushToken = newCallToken();
  try {
    if (!(await openMedia(call, running))) return;
    await running.peers.connect(person.userNumber, false);
    const record = activeCallRecord(person, isAudio, pushToken);
    const reply = await callLine.ask(EScoketEvents.UPDATE_ACTIVE_CALL, record);
    const id = checked(openedCallShape, reply)?.data.id;
    if (!isRunning(key)) {
      if (id) callLine.tell(EScoketEvents.DELETE_CURRENT_CALL_RECORD, { callID: id });
    } else if (id) {
      updateCall(key, { id });
      callSignalEmitter.emitRequest(person, { id, isAudioCall: isAudio, pushToken });
    } else clearCall(key, "failed");
  } catch {
    clearCall(key, "failed");
  }
}

export function ringScriptCall(person: CallPerson, isAudio: boolean, id: string): void {
  const call = beginCall({ person, isAudio, path: "script", incomingId: id });
  if (!call) return;
  start(call);
  callSignalEmitter.onConfigChange({ id, action: callUiShowed, to: person.userNumber });
}

export async function answerScriptCall(call: Call, isOnlyDevice: boolean): Promise<void> {
  const { key, id } = call;
  const running = engine;
  if (running?.key !== key) return;
  if (!(await openMedia(call, running, isOnlyDevice))) return;
  // Only now do the account's other devices stop ringing.
  const accept = { id, status: ECallType.ACCEPTED };
  const reply = await callLine.ask(EScoketEvents.UPDATE_CALL_STATUS, accept).catch(() => undefined);
  if (!isRunning(key)) return;
  // Without a reply the caller may still be waiting.
  if (!reply) return clearCall(key, "failed");
  if (!isAccepted(reply)) return clearCall(key, "elsewhere", true);
  const [{ person }] = call.participants;
  await running.peers.connect(person.userNumber, true).catch(() => clearCall(key, "failed"));
}

/** Does nothing before the person here has answered. */
export function offerAgain({ key, participants }: Call): void {
  const offered = peersOf(key)?.offerAgain(participants[0].person.userNumber);
  offered?.catch((error) => writeLogToFile(`A call's second offer: ${error}`));
}

export function declineScriptCall(call: Call): void {
  const { id, participants } = call;
  const to = participants[0].person.userNumber;
  // The caller hears that the line is busy, and not why.
  callSignalEmitter.onConfigChange({ id, action: userBusy, to });
  callLine.tell(EScoketEvents.UPDATE_CALL_STATUS, { id, status: ECallType.MISSED });
  clearCall(call.key, "declined", true);
}

export function switchMicrophone(call: Call, isOn: boolean): void {
  peersOf(call.key)?.setMicrophone(isOn);
  tellOthers(call, micToggle, isOn);
}

export function uncoverCamera(): void {
  const call = runningCall();
  if (!engine?.isCovered || call?.key !== engine.key) return;
  updateCall(call.key, { isCameraOff: false });
  switchCameraOff(call, false);
}

export function switchCameraOff(call: Call, isOff: boolean): void {
  if (engine?.key === call.key) engine.isCovered = false;
  peersOf(call.key)?.setCamera(!isOff);
  tellOthers(call, videoToggle, isOff);
}

export function hearSignal(signal: IncomingSignal): void {
  const call = runningCall();
  const peers = call && peersOf(call.key);
  if (!peers || signal.id !== call.id) return;
  // The phones agree on a new way, which takes its own time.
  if (signal.sdp) clearTimeout(engine?.failing);
  // The other side offers once it has answered.
  if (signal.sdp && call.since === null) updateCall(call.key, { phase: "connecting" });
  // A description that fits nothing is left, and the call goes on or runs out of time.
  peers.hear(signal).catch((error) => writeLogToFile(`A call's signal: ${error}`));
}
