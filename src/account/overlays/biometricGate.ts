/** The phone's own check of its owner, in front of the PIN lock. */

import { currentUserNumber } from "@/core/account";
import { isAppLocked, setCoverShown } from "@/core/appLock";
import { EListners } from "@/core/channels";
import { inBackground } from "@/core/debugLog";
import { subscribeTo } from "@/core/events";
import { globalState } from "@/core/globalState";
import { callState } from "@/core/state/calls";
import { device } from "@/device";
import { lastProofGiven } from "@/services/erasing/deadline";
import { resumeAfterUnlock } from "@/services/lock/afterUnlock";
import { demandPin } from "@/services/lock/lock";
import { checkFaceIDPermission } from "@/services/security/biometricPrompts";
import {
  getBiometricSupportData,
  getDeviceBiometricSettingFromPreferences,
} from "@/services/security/biometrics";
import { ownPin } from "@/services/security/ownPin";

let isPromptOwed = false;
/** The app was left during a call. */
let isOwedAfterCall = false;

function isWanted(): boolean {
  const { isTakingPermissions, isBrowsingGallery } = globalState;
  const { isCallUIShown } = callState.get();
  if (!currentUserNumber() || isCallUIShown || isTakingPermissions || isBrowsingGallery) {
    return false;
  }
  return getDeviceBiometricSettingFromPreferences().isEnbaledForUnlock;
}

/** Without asking the device first: the app must be covered before the browser stops drawing it. */
function coverIfWanted(): void {
  isPromptOwed = isWanted();
  setCoverShown("showedFaceID", isPromptOwed);
}

function leave(): void {
  isOwedAfterCall = Boolean(callState.get().isCallUIShown);
  coverIfWanted();
}

/** A call isn't covered, but the app that it leaves open is, whoever has come back to that meanwhile. */
function coverAfterCall(): void {
  if (!isOwedAfterCall || callState.get().isCallUIShown) return;
  isOwedAfterCall = false;
  coverIfWanted();
  if (device.appState.current() === "active") promptIfOwed();
}

/** A refused prompt leaves the gate up. On a phone that can no longer prompt the PIN is asked for in its place. */
export async function onTouchIdPress(): Promise<void> {
  const { touchIdData } = await getBiometricSupportData();
  // The PIN has been chosen meanwhile.
  if (!globalState.showedFaceID) return;
  if (touchIdData.isNotEnrolled) return proveByPin();
  const { status } = await checkFaceIDPermission();
  isPromptOwed = false;
  if (status !== "ok" || !globalState.showedFaceID) return;
  setCoverShown("showedFaceID", false);
  lastProofGiven();
  // Within the skip window no PIN follows that would finish the unlock.
  if (!isAppLocked()) resumeAfterUnlock();
}

/**
 * The way in when the phone doesn't recognise its owner any more. A new passkey is for the settings: a question right behind
 * the real PIN would tell it from a decoy.
 */
export function proveByPin(): void {
  isPromptOwed = false;
  // Without a PIN to compare with, this phone has the server's check on screen already.
  if (ownPin()) demandPin();
  setCoverShown("showedFaceID", false);
}

function promptIfOwed(): void {
  if (!isPromptOwed) return;
  isPromptOwed = false;
  inBackground("Asking for biometrics", onTouchIdPress());
}

/** Once, before the start-up can ask for the locks. */
export function listenForBiometricGate(): void {
  // The start-up sends this once the account is restored, and a sign-out takes it back.
  subscribeTo(EListners.passCodeSecurityListner, (isAsked) => {
    if (!isAsked) {
      isPromptOwed = isOwedAfterCall = false;
      return setCoverShown("showedFaceID", false);
    }
    coverIfWanted();
    promptIfOwed();
  });
  callState.subscribe(coverAfterCall);
  subscribeTo(EListners.appStateListner, (state) =>
    state === "active" ? promptIfOwed() : leave(),
  );
}
