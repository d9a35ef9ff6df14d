import { currentUserNumber } from "../account";
import { getAccurateTime } from "../clock";
import { type PerAccount, type Pref, prefs } from "../prefs";
import type { Corvel } from "./record";

/** The account's chats wait at the server for a mailed code. */
export function isSecondStepOwed({ isEnabledTwoFactor, is2FAVerified }: Corvel): boolean {
  return Boolean(isEnabledTwoFactor) && !is2FAVerified;
}

export function getYarvoHelperSettingForUser(setting: PerAccount<Pref<boolean, true>>): boolean {
  return setting.of(currentUserNumber()).get();
}

/** Moves the account's self-destruct deadline to that many seconds from now. */
export function setSelfDestructionTime(seconds: number, userNumber = currentUserNumber()): void {
  prefs.SELF_DESTRUCTION_TIME.of(userNumber).set(getAccurateTime() + seconds * 1000);
}

export function turnOnSelfDestruction(durationId: string, seconds: number): void {
  prefs.SELF_DESTRUCTION_ID.of(currentUserNumber()).set(durationId);
  setSelfDestructionTime(seconds);
}

export function turnOffSelfDestruction(): void {
  prefs.SELF_DESTRUCTION_ID.of(currentUserNumber()).remove();
  prefs.SELF_DESTRUCTION_TIME.of(currentUserNumber()).remove();
}
