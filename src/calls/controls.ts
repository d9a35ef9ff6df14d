/** What a person does in a call, whichever way it is run. Each does nothing when it comes too late. */
import { tolerate } from "@/core/debugLog";
import { handleCallPermissions } from "@/core/permissions";
import { dbService } from "@/db";
import { type AudioRoute, device } from "@/device";
import { callKeepService } from "./callKeep";
import type { Call, CallEnd } from "./currentCall";
import { endDeviceCall, leaveDeviceCall, sayAccepted } from "./device";
import { deviceCalls } from "./device/service";
import { forgetEndedCall, isRunning, runningCall, updateCall } from "./lifecycle";
import {
  answerScriptCall,
  clearCall,
  declineScriptCall,
  leaveCall,
  peersOf,
  switchCameraOff,
  switchMicrophone,
} from "./script";

export async function answerCall(): Promise<void> {
  const call = runningCall();
  if (call?.phase !== "incoming" || !updateCall(call.key, { phase: "connecting" })) return;
  if (call.path === "device") sayAccepted(call);
  const isAllowed = (await handleCallPermissions(call.isAudio)) === "ok";
  const isOnlyDevice = await tolerate("Reading the devices", dbService.isOnlyDevice(), true);
  // The caller may have hung up while the person was being asked.
  if (!isRunning(call.key)) return;
  if (!isAllowed) {
    // The person may still answer on another device, which rings on.
    if (isOnlyDevice) declineCall();
    else if (call.path === "device") leaveDeviceCall(call);
    else leaveCall(call.key, "declined");
  } else if (call.path === "device") deviceCalls.onAcceptCall(isOnlyDevice);
  else await answerScriptCall(call, isOnlyDevice);
}

/** The caller hears that the line is busy. */
export function declineCall(): void {
  const call = runningCall();
  if (!call || call.isOutgoing || call.since !== null) return;
  if (call.path === "device") endDeviceCall(call, "declined");
  else declineScriptCall(call);
}

const endOf = ({ since, isOutgoing }: Call): CallEnd =>
  since !== null || !isOutgoing ? "finished" : "cancelled";

export function hangUp(): void {
  const call = runningCall();
  if (!call) return;
  if (call.phase === "incoming") declineCall();
  else if (call.path === "device") endDeviceCall(call, endOf(call));
  else clearCall(call.key, endOf(call));
}

export function setMuted(isMuted: boolean): void {
  const call = runningCall();
  if (!call || call.isMuted === isMuted || !updateCall(call.key, { isMuted })) return;
  callKeepService.muteCall(isMuted);
  if (call.path === "device") deviceCalls.toggleAudio(!isMuted);
  else switchMicrophone(call, !isMuted);
}

export function setCameraOff(isCameraOff: boolean): void {
  const call = runningCall();
  if (!call || call.isAudio || call.isCameraOff === isCameraOff) return;
  updateCall(call.key, { isCameraOff });
  device.systemCalls.setCamera(!isCameraOff);
  if (call.path === "device") deviceCalls.toggleVideo(!isCameraOff);
  else switchCameraOff(call, isCameraOff);
}

export async function switchCamera(): Promise<void> {
  const call = runningCall();
  if (!call || call.isAudio) return;
  const isCameraFront = await (call.path === "device"
    ? deviceCalls.switchCamera()
    : (peersOf(call.key)?.switchCamera() ?? true));
  updateCall(call.key, { isCameraFront });
}

export const setRoute = (route: AudioRoute): Promise<void> => callKeepService.setRoute(route);

/** Leaves an ended call. */
export const closeCall = forgetEndedCall;
