import { accountKey } from "../account";
import { getAccurateTime } from "../clock";
import { EYarvoHelperSettingsForUser } from "../prefKeys";
import { prefService } from "../prefs";

export function getYarvoHelperSettingForUser(key: EYarvoHelperSettingsForUser): boolean {
  return prefService.getSetting(accountKey(key)) === "true";
}

/** Moves the account's self-destruct deadline to that many seconds from now. */
export function setSelfDestructionTime(seconds: number, userNumber?: string): void {
  prefService.setSetting(
    accountKey(EYarvoHelperSettingsForUser.SELF_DESTRUCTION_TIME, userNumber),
    getAccurateTime() + seconds * 1000,
  );
}

export function turnOnSelfDestruction(durationId: string, seconds: number): void {
  prefService.setSetting(accountKey(EYarvoHelperSettingsForUser.SELF_DESTRUCTION_ID), durationId);
  setSelfDestructionTime(seconds);
}

export function turnOffSelfDestruction(): void {
  prefService.setSetting(accountKey(EYarvoHelperSettingsForUser.SELF_DESTRUCTION_ID), "");
  prefService.setSetting(accountKey(EYarvoHelperSettingsForUser.SELF_DESTRUCTION_TIME), "");
}
