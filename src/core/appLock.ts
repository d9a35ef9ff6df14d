import { EListners } from "./channels";
import { emitLocalEvent, subscribeTo } from "./events";
import { globalState } from "./globalState";

/** The PIN lock, or the biometric gate, covers the app. */
export function isAppLocked(): boolean {
  return globalState.showedPinModal || globalState.showedFaceID;
}

/** The app was opened with the decoy or the reverse PIN, and the real one hasn't followed. */
export function isConcealing(): boolean {
  return globalState.reversPinEnabled;
}

/** Whether a banner, toast, badge or link may show anything of the account's chats now. */
export function mayShowChats(): boolean {
  return !isAppLocked() && !isConcealing() && !globalState.isPinOwed;
}

/** Hears of every change to the three answers above, in the shape `useSyncExternalStore` reads. */
export function subscribeToLock(listener: () => void): () => void {
  return subscribeTo(EListners.lockChanged, listener);
}

/** For the lock itself. Others ask it through `EListners.openSecurityPin`. */
export function setPinLockShown(isShown: boolean): void {
  if (globalState.showedPinModal === isShown) return;
  globalState.showedPinModal = isShown;
  emitLocalEvent(EListners.lockChanged);
}

/** For the server's PIN check, which stands where the lock would after a quick login. */
export function setPinOwed(isOwed: boolean): void {
  globalState.isPinOwed = isOwed;
  emitLocalEvent(EListners.lockChanged);
}

export function setConcealing(isOn: boolean): void {
  globalState.reversPinEnabled = isOn;
  emitLocalEvent(EListners.reverseOrDecoyEnabled, isOn);
  emitLocalEvent(EListners.lockChanged);
}
