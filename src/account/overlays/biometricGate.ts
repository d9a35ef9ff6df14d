/** The phone's own check of its owner, in front of the PIN lock. */

import { currentUserNumber } from "@/core/account";
import { isAppLocked, setCoverShown } from "@/core/appLock";
import { EListners } from "@/core/channels";
import { inBackground } from "@/core/debugLog";
import { subscribeTo } from "@/core/events";
import { globalState } from "@/core/globalState";
import { callState } from "@/core/state/calls";
import { checkFaceIDPermission } from "@/services/device/biometricPrompts";
import { resumeAfterUnlock } from "@/services/security/afterUnlock";
import {
  getBiometricSupportData,
  getDeviceBiometricSettingFromPreferences,
} from "@/services/security/biometrics";

let isPromptOwed = false;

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

/** A refused prompt leaves the gate up. A phone that can no longer prompt is left to the PIN. */
export async function onTouchIdPress(): Promise<void> {
  const { touchIdData } = await getBiometricSupportData();
  const { status } = await checkFaceIDPermission(touchIdData.isNotEnrolled);
  isPromptOwed = false;
  if (status !== "ok" || !globalState.showedFaceID) return;
  setCoverShown("showedFaceID", false);
  // Within the skip window no PIN follows that would finish the unlock.
  if (!isAppLocked()) resumeAfterUnlock();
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
      isPromptOwed = false;
      return setCoverShown("showedFaceID", false);
    }
    coverIfWanted();
    promptIfOwed();
  });
  subscribeTo(EListners.appStateListner, (state) =>
    state === "active" ? promptIfOwed() : coverIfWanted(),
  );
}
