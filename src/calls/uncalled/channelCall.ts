/** Nothing in the app calls these. They are part of what this room offers. */

/**
 * A third way to run a call, in which the phones say everything but their descriptions on a channel of
 * their own. No button starts it: the call service does the same, and rings phones that are elsewhere.
 */
import { currentUserNumber } from "@/core/account";
import { inBackground, writeLogToFile } from "@/core/debugLog";
import { handleCallPermissions } from "@/core/permissions";
import { type AppState, device, type OwnMedia, type Peer } from "@/device";
import { getFriendFromNativeSettings } from "@/messaging/friends/lookup";
import { ECallConfigEventAction } from "@/wire/enums";
import { isOn, parseJson, recordFrom } from "@/wire/json";
import type { IncomingSignal } from "@/wire/socket/calls";
import { type CallEnd, currentCall } from "../currentCall";
import {
  beginCall,
  endCall,
  isRunning,
  runningCall,
  updateCall,
  updateParticipant,
} from "../lifecycle";
import { callLine } from "../line";
import { callSignalEmitter } from "../signals";

/**
 * Runs from the moment the caller's side has begun the call, so it includes the time spent on
 * permissions and on opening the camera.
 */
const UNANSWERED_MS = 30_000;
const RINGING_AFTER_MS = 300;
const { userBusy, userOnOtherCall } = ECallConfigEventAction;

/**
 * The peer and the own media come later than the call itself, so code that uses them must allow
 * for their absence. The side with offers set sends the descriptions that open or restore the
 * connection; the other one answers.
 */
interface ChannelCall {
  key: number;
  other: string;
  isAudio: boolean;
  offers: boolean;
  isAccepted: boolean;
  peer?: Peer;
  own?: OwnMedia;
  unanswered?: ReturnType<typeof setTimeout>;
}

/**
 * One call at a time. Functions that wait keep the object they began with and compare it with this
 * afterwards, because the call may have ended or been replaced in between.
 */
let current: ChannelCall | undefined;

/**
 * Without a call or a peer the message is dropped silently. Strings go out as they are, objects as
 * JSON.
 */
function say(message: string | object): void {
  current?.peer?.sayText(typeof message === "string" ? message : JSON.stringify(message));
}

function clear(end: CallEnd): void {
  if (!current) return;
  const { key, peer, own, unanswered } = current;
  // Emptied before anything is closed, so that a listener set off by the closing finds no call and
  // doesn't end it a second time.
  current = undefined;
  clearTimeout(unanswered);
  peer?.close();
  own?.stop();
  endCall(key, end);
}

function tellSwitches(): void {
  const call = runningCall();
  // Without own media there are no switches to report yet.
  if (!call || !current?.own) return;
  say({ type: "AudioToggled", data: call.isMuted });
  if (!call.isAudio) say({ type: "VideoToggled", data: call.isCameraOff });
}

/**
 * Runs on both sides: on the callee's when the person answers, on the caller's when "accepted"
 * arrives. Only the caller has a timer; clearing one that was never set does nothing.
 */
function beAccepted(): void {
  if (!current) return;
  current.isAccepted = true;
  clearTimeout(current.unanswered);
  updateCall(current.key, { phase: "connected", since: callLine.now() });
  tellSwitches();
}

function hearText(text: string): void {
  if (!current) return;
  const { key, other } = current;
  // Bare words carry the steps of a call, JSON with a type its switches. "endCall" counts as a
  // missed call until the call was accepted, and as a finished one after that.
  if (text === "accepted") beAccepted();
  else if (text === "endCall") clear(current.isAccepted ? "finished" : "missed");
  else if (text === "ringing") updateCall(key, { phase: "ringing" });
  else if (text === userBusy) clear("busy");
  const { type, data } = recordFrom(parseJson(text));
  if (type === "AudioToggled") updateParticipant(key, other, { isMuted: isOn(data) });
  if (type === "VideoToggled") updateParticipant(key, other, { isCameraOff: isOn(data) });
}

export async function setUpPC(): Promise<Peer | undefined> {
  const call = current;
  // A peer that exists is reused, so media, offers and incoming signals all meet on the same
  // connection.
  if (!call || call.peer) return call?.peer;
  const configuration = await callLine.configuration();
  // The call may have ended while the configuration was fetched; a peer made now would belong to
  // nobody.
  if (current !== call) return undefined;
  const { key, other, isAudio } = call;
  // Two callers can wait for the configuration together. The first to return makes the peer and
  // the second gets that same one.
  call.peer ??= device.callMedia.connect(configuration, {
    onCandidate: (candidate) => callSignalEmitter.emitCall({ to: other, candidate, isAudio }),
    onStream: (stream) => updateParticipant(key, other, { stream }),
    onText: hearText,
    onTextReady() {
      say({ userNumber: currentUserNumber() });
      // Only a callee who hasn't answered yet says that it rings.
      if (!call.offers && !call.isAccepted) setTimeout(() => say("ringing"), RINGING_AFTER_MS);
    },
    onState(state) {
      if (state === "failed") clear("failed");
      else if (call.isAccepted) {
        // Before the call is accepted, states other than "failed" change nothing here. Afterwards,
        // whatever isn't "connected" shows as reconnecting.
        updateCall(key, { phase: state === "connected" ? "connected" : "reconnecting" });
        // Only the side that offered makes a new offer, so the two phones don't offer to each
        // other at the same time.
        if (state === "disconnected" && call.offers) inBackground("Finding a phone", createOffer());
      }
    },
  });
  return call.peer;
}

/** Also for a call whose connection was lost. */
export async function createOffer(): Promise<void> {
  const call = current;
  const sdp = await (await setUpPC())?.createOffer({ isRestart: true });
  // Making the offer takes time, and one that belongs to an ended call must not go out.
  if (!sdp || !call || current !== call) return;
  callSignalEmitter.emitCall({ to: call.other, sdp, isAudio: call.isAudio });
}

export async function enableMyMediaV2(): Promise<void> {
  const call = current;
  // Without permission for the microphone or camera the call ends here; with no call at all,
  // clearing does nothing.
  if (!call || (await handleCallPermissions(call.isAudio)) !== "ok") return clear("noMedia");
  const own = await device.callMedia
    .open(call.isAudio ? undefined : { width: 640, height: 480, frameRate: 15 })
    .catch(() => undefined);
  // Media that opens after the call has ended is stopped at once, or the camera and microphone
  // would stay on with no call to close them. If the call still stands, it was the opening that
  // failed.
  if (!own || current !== call) {
    own?.stop();
    return current === call ? clear("noMedia") : undefined;
  }
  call.own = own;
  (await setUpPC())?.send(own, { maxBitrate: 500_000, scaleDownBy: 1 });
  updateCall(call.key, { ownStream: own });
}

async function begin(other: string, isAudio: boolean, offers: boolean): Promise<boolean> {
  const person = await getFriendFromNativeSettings(other);
  // An incoming call is marked by the presence of incomingId, even though it is empty; an outgoing
  // one leaves the key out.
  const incomingId = offers ? {} : { incomingId: "" };
  const call = beginCall({ person, isAudio, path: "script", ...incomingId });
  if (!call) return false;
  current = { key: call.key, other, isAudio, offers, isAccepted: false };
  return true;
}

export async function initCall(other: string, isAudio: boolean): Promise<void> {
  if (!(await begin(other, isAudio, true)) || !current) return;
  current.unanswered = setTimeout(() => {
    // Said before clearing, which closes the channel the word travels on.
    say("endCall");
    clear("notAnswered");
  }, UNANSWERED_MS);
  // The media goes to the peer first, so that the offer already describes it.
  await enableMyMediaV2();
  await createOffer();
}

/** The callee answers. */
export async function accepted(): Promise<void> {
  // The own media must be there before beAccepted reports the switches. If opening it ended the
  // call, the two steps below find no call and do nothing.
  await enableMyMediaV2();
  say("accepted");
  beAccepted();
}

export function endChannelCall(reason?: string): void {
  // No reason, or "dontCallMeAgain", sends "endCall"; any other reason sends the busy word, which
  // the other phone takes as busy.
  say(reason && reason !== "dontCallMeAgain" ? userBusy : "endCall");
  clear(current?.isAccepted ? "finished" : "cancelled");
}

async function hear({ from, sdp, candidate, isAudio }: IncomingSignal): Promise<void> {
  // This refusal counts only from the phone being called; from another it is ignored.
  if (sdp?.type === userOnOtherCall)
    return current?.other === from ? clear("onAnotherCall") : undefined;
  if (current ? current.other !== from : runningCall()) {
    // Only a description is answered with the refusal. Candidates come in numbers and are dropped
    // without a word.
    if (sdp) callSignalEmitter.emitCall({ to: from, sdp: { type: userOnOtherCall }, isAudio });
    return;
  }
  // Only an offer can open a call. A candidate or an answer that comes with no call running is
  // late and is dropped.
  if (!current && !(sdp?.type === "offer" && (await begin(from, isAudio, false)))) return;
  const peer = await setUpPC();
  if (candidate) peer?.addCandidate(candidate);
  const answer = sdp && (await peer?.receive(sdp));
  if (answer) callSignalEmitter.emitCall({ to: from, sdp: answer, deviceOS: "android", isAudio });
}

/** The result ends the listening. */
export function allEventsOfPageV2(): () => void {
  const stopListening = callLine.onSignal((signal) => {
    hear(signal).catch((error) => writeLogToFile(`A call's signal: ${error}`));
  });
  // The person may have hung up as in any other call.
  const stopFollowing = currentCall.subscribe(() => {
    // Clearing empties the current call before it ends it, so this reacts to calls ended elsewhere
    // and not to its own ending.
    if (current && !isRunning(current.key)) endChannelCall();
  });
  return () => {
    stopListening();
    stopFollowing();
  };
}

/** The picture stands still while the app is away, and the other side is to know. */
export function emitAppStateBGActive(state: AppState): void {
  const call = runningCall();
  if (!current?.isAccepted || !call || call.isAudio) return;
  // Going to the background reports the camera as off. Coming back reports the real switch, so a
  // camera the person had turned off stays off for the other side.
  say({ type: "VideoToggled", data: state === "background" || call.isCameraOff });
}
