/**
 * The one state machine of a call. Whatever comes late names the call that it was meant for, and finds
 * it gone. All that the rest of the app asks about a call follows from here.
 */
import { callState } from "@/core/state/calls";
import {
  appStore,
  setCallBackButtonClicked,
  setCallTimer,
  updateCallButtonsState,
} from "@/core/store";
import { beginSteadyTime } from "@/core/time/clock";
import {
  type Call,
  type CallEnd,
  type CallPerson,
  currentCall,
  setCurrentCall,
} from "./currentCall";

type Change = Partial<Omit<Call, "key" | "path" | "phase" | "end" | "isOutgoing" | "isAudio">> & {
  phase?: Exclude<Call["phase"], "ended" | "incoming" | "calling">;
};

let lastKey = 0;

export function runningCall(): Call | undefined {
  const call = currentCall.get();
  return call && call.phase !== "ended" ? call : undefined;
}

/** Whether this very call still runs. */
export const isRunning = (key: number) => runningCall()?.key === key;

/**
 * Calls that the lock never covers. One that only rings isn't among them: it would keep the chats
 * open in an app that was left.
 */
const isUncovered = ({ isOutgoing, isAudio, phase }: Call) =>
  isOutgoing || (!isAudio && phase !== "incoming");

function publish(call: Call): void {
  const running = call.phase !== "ended" ? call : undefined;
  callState.set({
    answerdCall: running !== undefined,
    isCallUIShown: running !== undefined && running.phase !== "incoming",
    isNewCall: running?.path === "device",
    isCallConnected: running !== undefined && call.since !== null,
    isOnVideoCall: running !== undefined && isUncovered(running),
    // Set, it keeps the connection to the server while the app is in the background.
    currentCallUDID: running ? String(call.key) : null,
    currentCallId: running?.id ?? "",
  });
  const { isCallButtonsDisabled, callStartTimer } = appStore.getState();
  if (isCallButtonsDisabled !== Boolean(running)) {
    appStore.dispatch(updateCallButtonsState(Boolean(running)));
  }
  const startedAt = running ? call.since : null;
  if (callStartTimer !== startedAt) {
    if (startedAt) beginSteadyTime(startedAt);
    appStore.dispatch(setCallTimer(startedAt));
  }
  setCurrentCall(call);
}

interface Start extends Pick<Call, "path" | "isAudio"> {
  person: CallPerson;
  /** The server's id for an incoming call. */
  incomingId?: string;
}

export const newParticipant = (person: CallPerson): Call["participants"][0] => ({
  person,
  stream: null,
  isMuted: false,
  isCameraOff: false,
  state: "",
});

/** Reserves the phone at once. Gives nothing when another call has it. */
export function beginCall({ person, incomingId, path, isAudio }: Start): Call | undefined {
  if (runningCall()) return undefined;
  const isOutgoing = incomingId === undefined;
  const call: Call = {
    key: ++lastKey,
    id: incomingId ?? "",
    path,
    isOutgoing,
    isAudio,
    phase: isOutgoing ? "calling" : "incoming",
    end: null,
    since: null,
    participants: [newParticipant(person)],
    ownStream: null,
    isMuted: false,
    isCameraOff: isAudio,
    isCameraFront: true,
    route: null,
    routes: [],
    quality: { self: false, peer: false },
  };
  callState.set({ isIncomingCallData: null });
  appStore.dispatch(setCallBackButtonClicked(false));
  publish(call);
  return call;
}

/** False when the call is over. */
export function updateCall(key: number, change: Change): boolean {
  const call = runningCall();
  if (call?.key !== key) return false;
  publish({ ...call, ...change });
  return true;
}

export function updateParticipant(
  key: number,
  userNumber: string,
  change: Partial<Call["participants"][0]>,
): boolean {
  const call = runningCall();
  if (call?.key !== key) return false;
  const [first, ...rest] = call.participants.map((participant) =>
    participant.person.userNumber === userNumber ? { ...participant, ...change } : participant,
  );
  return first !== undefined && updateCall(key, { participants: [first, ...rest] });
}

/** Gives nothing when the call has ended already. */
export function endCall(key: number, end: CallEnd): Call | undefined {
  const call = runningCall();
  if (call?.key !== key) return undefined;
  // Their pictures have ended as well, and would be black; nothing is turned off in them any more.
  const over = { stream: null, isMuted: false, isCameraOff: false };
  const [first, ...rest] = call.participants.map((other) => ({ ...other, ...over }));
  const participants: Call["participants"] = first ? [first, ...rest] : call.participants;
  const ended: Call = { ...call, phase: "ended", end, ownStream: null, participants };
  appStore.dispatch(setCallBackButtonClicked(false));
  callState.set({ endedCallId: call.id });
  publish(ended);
  return ended;
}

export function forgetEndedCall(): void {
  if (!runningCall()) setCurrentCall(null);
}
