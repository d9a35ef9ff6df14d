import { isConcealing, mayShowChats } from "@/core/appLock";
import { inBackground } from "@/core/debugLog";
import { callEngine } from "@/core/engines/calls";
import { globalState } from "@/core/globalState";
import { prefs } from "@/core/prefs";
import { callState } from "@/core/state/calls";
import { messagesService } from "@/messaging";
import { tellOfUse } from "../erasing/lastUse";
import { checkIfAnyIntentReceived } from "../links/intents";
import { getMaintenanceStatus } from "../server/maintenance";
import { getInAppUpdateStatus } from "../server/updates";

async function openTappedPush(): Promise<void> {
  const isUpdating = await getInAppUpdateStatus();
  if (!isUpdating && globalState.setPushId) await messagesService.checkPushClicked();
}

/** False when no call was waiting, or another lock still holds it back. */
export function releaseHeldCall(): boolean {
  const { isIncomingCallData: call } = callState.get();
  if (!call || !mayShowChats()) return false;
  callEngine.tell("Announcing a call", (calls) => calls.releaseIncomingCall(call));
  return true;
}

/** Takes up what waited behind the lock: a call, a tapped push, a link, shared files. */
export function resumeAfterUnlock(): void {
  prefs.isPinVerified.set(true);
  if (isConcealing()) {
    inBackground("Answering behind a decoy", checkIfAnyIntentReceived());
    // Each of them would lead straight to a real chat or name a real friend.
    globalState.setPushId = null;
    // It may have come as the decoy was already on its way, and would ring on there.
    callState.set({ isIncomingCallData: null });
    return;
  }

  tellOfUse();
  if (!releaseHeldCall()) inBackground("Checking maintenance", getMaintenanceStatus());
  inBackground("Opening the tapped push", openTappedPush());
  inBackground("Opening what was shared", checkIfAnyIntentReceived());
  callEngine.ifLoaded()?.enableVideo();
}
