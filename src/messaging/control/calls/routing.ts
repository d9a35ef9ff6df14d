/** Hands the server's call events to the call screens. */

import { currentUserNumber } from "@/core/account";
import { COVER_FLAGS, isAppLocked, isCoverShown, isHeldUp, isProofOwed } from "@/core/appLock";
import { EListners, type IncomingCallData, incomingCallChannel } from "@/core/channels";
import { corvelService } from "@/core/corvel";
import { callEngine } from "@/core/engines/calls";
import { emitLocalEvent } from "@/core/events";
import { callState, isInCall, isLineTaken } from "@/core/state/calls";
import { socketService } from "@/transport";
import { ECallConfigEventAction, EScoketEvents } from "@/wire/enums";
import { listFrom, recordFrom } from "@/wire/json";
import { callEventShape, incomingRequestShape, pendingCallShape } from "@/wire/socket/calls";
import { checked } from "@/wire/socket/shapes";
import { isNativeProcessed } from "../../state";
import { controlPorts } from "../ports";

/** Longer than any caller waits. */
const WAITS_AT_MOST_MS = 60_000;

function incomingCall(
  otherUser: IncomingCallData["otherUser"],
  { isAudioCall, id, callerOffer }: Pick<IncomingCallData, "isAudioCall" | "id" | "callerOffer">,
): IncomingCallData {
  const friendId = otherUser.userNumber;
  return { otherUser, isAudioCall, friendId, isReceivingCall: true, id, callerOffer };
}

const OTHER_LOCKS = COVER_FLAGS.filter((flag) => flag !== "showedPinModal");

/** The PIN screen is about to go by itself, without asking for a PIN or a fingerprint. */
async function isLockLeaving(): Promise<boolean> {
  const { pinDisabled, digitPin } = corvelService.get();
  // While another page holds the locks down, none of them shows.
  const isOtherLock = isHeldUp() || OTHER_LOCKS.some(isCoverShown);
  if (!digitPin?.length || isOtherLock || !pinDisabled) return false;
  if (!controlPorts.isUnlockWaived()) return false;
  const { touchIdData, deviceBiometricSettings } = await controlPorts.getBiometricSupportData();
  return Boolean(touchIdData.isNotEnrolled && !deviceBiometricSettings.isEnbaledForUnlock);
}

function missWaitingCall(call: IncomingCallData, isForgotten?: boolean): void {
  if (callState.get().isIncomingCallData !== call) return;
  callState.set({ isIncomingCallData: null });
  callEngine.tell("Noting a missed call", (calls) => calls.missedAtLock(call, isForgotten));
}

/** After a lost line the server also names the call that has rung here all along, which isn't refused. */
function refuseUnlessHere({ id, friendId: to }: IncomingCallData): void {
  const { currentCallId, isIncomingCallData: waiting } = callState.get();
  if (id === currentCallId || id === waiting?.id) return;
  const busy = { id, to, from: currentUserNumber(), action: ECallConfigEventAction.userBusy };
  socketService.emitSocketEvent(EScoketEvents.ONCONFIGCHANGE, busy);
}

/** Behind a lock the call only waits, and nobody reads who calls. Opening the last lock announces it. */
export async function raiseIncomingCall(call: IncomingCallData): Promise<void> {
  // It still rings for the server if it was declined without a line, or was left to the account's other devices.
  const hasEndedHere = call.id === callState.get().endedCallId;
  if (hasEndedHere || isNativeProcessed(call.id, currentUserNumber())) return;
  if (isLineTaken()) return refuseUnlessHere(call);
  callState.set({ isIncomingCallData: call });
  setTimeout(() => missWaitingCall(call), WAITS_AT_MOST_MS);
  if ((isProofOwed() || isAppLocked()) && !(await isLockLeaving())) {
    return callEngine.tell("Ringing behind the lock", (calls) => calls.ringBehindLock(call));
  }
  // The caller may have hung up while the device was being asked.
  if (callState.get().isIncomingCallData !== call) return;
  emitLocalEvent(incomingCallChannel, call);
  callEngine.tell("Announcing a call", (calls) => calls.releaseIncomingCall(call));
}

export async function processCall(payload: unknown): Promise<void> {
  const request = checked(incomingRequestShape, payload);
  if (!request) return;
  const { from: userNumber, data, caller } = request;
  const otherUser = {
    userNumber,
    userName: data.caller.name,
    imageUrl: caller?.profileImage ?? "",
  };
  await raiseIncomingCall(incomingCall(otherUser, data));
}

/**
 * Of the calls that began while the phone was away and still ring, the first is raised. The others are
 * told that the line is busy.
 */
export async function processCallInitialCallEvent(payload: unknown): Promise<void> {
  for (const entry of listFrom(recordFrom(payload).data)) {
    const call = checked(pendingCallShape, entry);
    if (!call) continue;
    const { from: userNumber, callerName: userName, callerProfileImage: imageUrl } = call;
    await raiseIncomingCall(incomingCall({ userNumber, userName, imageUrl }, call));
  }
}

export function handleCallEvents(payload: unknown): void {
  const event = checked(callEventShape, payload);
  if (!event) return;
  const { callFinished, callUiShowed } = ECallConfigEventAction;
  const { isIncomingCallData: waiting } = callState.get();
  // Only its caller can end the call that waits behind the lock.
  const isOfWaiting = waiting?.friendId === event.from && (!event.id || event.id === waiting.id);
  if (event.action === callFinished && isOfWaiting) {
    if (event.data?.isElsewhere) callState.set({ isIncomingCallData: null });
    else missWaitingCall(waiting, event.data?.isForgotten);
  }
  // The callee rings for a call that this device no longer has.
  if (event.action === callUiShowed && !isInCall()) {
    const { id, from: to } = event;
    const data = { isForgotten: true };
    const hangUp = { id, to, from: currentUserNumber(), action: callFinished, data };
    socketService.emitSocketEvent(EScoketEvents.ONCONFIGCHANGE, hangUp);
  }
  emitLocalEvent(EListners.callListners, event);
}
