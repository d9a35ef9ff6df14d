/** Hands the server's call events to the call screens. */

import * as z from "zod/mini";
import { currentUserNumber } from "@/core/account";
import { EListners, type IncomingCallData, incomingCallChannel } from "@/core/channels";
import { corvelService } from "@/core/corvel";
import { callEngine } from "@/core/engines/calls";
import { emitLocalEvent } from "@/core/events";
import { globalState } from "@/core/globalState";
import { callState, isInCall } from "@/core/state/calls";
import { socketService } from "@/transport";
import { ECallConfigEventAction, EScoketEvents } from "@/wire/enums";
import { isOn, listFrom, recordFrom } from "@/wire/json";
import { checked, textShape, userNumberShape } from "@/wire/socket/shapes";
import { controlPorts } from "../ports";

const anything = z.optional(z.unknown());

const requestShape = z.object({
  from: userNumberShape,
  data: z.object({ caller: z.object({ name: textShape }), isAudioCall: anything, id: textShape }),
  caller: z.nullish(z.object({ profileImage: textShape })),
});

const pendingCallShape = z.object({
  from: userNumberShape,
  callerName: textShape,
  callerProfileImage: textShape,
  isAudioCall: anything,
  id: textShape,
  callerOffer: anything,
});

const callEventShape = z.looseObject({ action: z.string(), from: userNumberShape });

function incomingCall(
  otherUser: IncomingCallData["otherUser"],
  { isAudioCall, id }: { isAudioCall?: unknown; id: string },
): IncomingCallData {
  const friendId = otherUser.userNumber;
  return { otherUser, isAudioCall: isOn(isAudioCall), friendId, isReceivingCall: true, id };
}

/** The PIN screen is about to go by itself, without asking for a PIN or a fingerprint. */
async function isUnlockWaived(): Promise<boolean> {
  if (!corvelService.get().pinDisabled) return false;
  if (!(await controlPorts.checkIfSkipPinVerification())) return false;
  const { touchIdData, deviceBiometricSettings } = await controlPorts.getBiometricSupportData();
  return Boolean(touchIdData.isNotEnrolled && !deviceBiometricSettings.isEnbaledForUnlock);
}

/** Behind the lock the call only waits: the lock screen raises it once the PIN is entered. */
export async function raiseIncomingCall(call: IncomingCallData): Promise<void> {
  callEngine.tell("Listening to the call's controls", (calls) => calls.listenCallKeepEvents());
  callState.set({ isIncomingCallData: call });
  if (globalState.showedPinModal && !(await isUnlockWaived())) return;
  // The caller may have hung up while the device was being asked.
  if (globalState.isPassCodeSecurityVisible || callState.get().isIncomingCallData !== call) return;
  emitLocalEvent(incomingCallChannel, call);
}

export async function processCall(payload: unknown): Promise<void> {
  const request = checked(requestShape, payload);
  if (!request) return;
  const { from: userNumber, data, caller } = request;
  const otherUser = {
    userNumber,
    userName: data.caller.name,
    imageUrl: caller?.profileImage ?? "",
  };
  await raiseIncomingCall(incomingCall(otherUser, data));
}

/** Of the calls that began while the phone was away and still ring, the first is raised. */
export async function processCallInitialCallEvent(payload: unknown): Promise<void> {
  const call = checked(pendingCallShape, listFrom(recordFrom(payload).data)[0]);
  if (!call || call.callerOffer) return;
  const { from: userNumber, callerName: userName, callerProfileImage: imageUrl } = call;
  await raiseIncomingCall(incomingCall({ userNumber, userName, imageUrl }, call));
}

export function handleCallEvents(payload: unknown): void {
  const event = checked(callEventShape, payload);
  if (!event) return;
  const { callFinished, callUiShowed } = ECallConfigEventAction;
  // Only its caller can end the call that waits behind the lock.
  if (
    event.action === callFinished &&
    callState.get().isIncomingCallData?.friendId === event.from
  ) {
    callState.set({ isIncomingCallData: null });
  }
  // The callee rings for a call that this device no longer has.
  if (event.action === callUiShowed && !isInCall()) {
    const hangUp = { to: event.from, from: currentUserNumber(), action: callFinished };
    socketService.emitSocketEvent(EScoketEvents.ONCONFIGCHANGE, hangUp);
  }
  emitLocalEvent(EListners.callListners, event);
}
