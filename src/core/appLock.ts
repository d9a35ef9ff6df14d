import { useSyncExternalStore } from "react";
import { EListners } from "./channels";
import { emitLocalEvent, subscribeTo } from "./events";
import { globalState } from "./globalState";

const COVER_FLAGS = [
  "showedPinModal",
  "showedFaceID",
  "showedStealthCover",
  "isPassCodeSecurityVisible",
] as const;
export type CoverFlag = (typeof COVER_FLAGS)[number];

/** The PIN lock, the biometric gate, the no-network page or the password lock covers the app. */
export function isAppLocked(): boolean {
  return COVER_FLAGS.some((flag) => globalState[flag]);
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

/** Resolves at once, or as soon as the lock has lifted for the real PIN. The account may be another then. */
export function whenChatsMayShow(): Promise<void> {
  return new Promise((resolve) => {
    function look(): void {
      if (!mayShowChats()) return;
      stop();
      resolve();
    }
    const stop = subscribeToLock(look);
    look();
  });
}

export function useIsConcealing(): boolean {
  return useSyncExternalStore(subscribeToLock, isConcealing);
}

/** Heard before anybody's next step, and again at each further decoy or reverse PIN. */
export function onConcealingBegun(listener: () => void): () => void {
  return subscribeTo(EListners.reverseOrDecoyEnabled, (isOn) => isOn && listener());
}

/** For the lock that the flag belongs to. */
export function setCoverShown(flag: CoverFlag, isShown: boolean): void {
  if (Boolean(globalState[flag]) === isShown) return;
  globalState[flag] = isShown;
  emitLocalEvent(EListners.lockChanged);
}

/** For the lock itself. Others ask it through `EListners.openSecurityPin`. */
export function setPinLockShown(isShown: boolean): void {
  setCoverShown("showedPinModal", isShown);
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
