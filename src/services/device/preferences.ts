import { accountKey } from "@/core/account";
import { socketEmitter } from "@/core/commands";
import type { EYarvoHelperSettingsForUser } from "@/core/prefKeys";
import { prefService, setEncryptedToken } from "@/core/prefs";
import { device } from "@/device";

const RECOVERY_COUNT_KEY = "accountRecoveryCount";

export function setYarvoHelperSettingForUser(key: EYarvoHelperSettingsForUser): void {
  prefService.setSetting(accountKey(key), "true");
}

export function getAcountRecoveryCount(): number {
  return Number(prefService.getSetting(RECOVERY_COUNT_KEY)) || 0;
}

export function setAcountRecoveryCount(count: number): void {
  prefService.setSetting(RECOVERY_COUNT_KEY, count);
}

/** Notes the size at which the device shows text. */
export function checkAndResetNavigation(): void {
  prefService.setSetting("appFontSize", device.display.getFontScale());
}

/** The plain copy goes only once the sealed one is safe. Tells whether there was one. */
async function sealToken(name: string): Promise<boolean> {
  const token = prefService.getSetting(name);
  if (!token) return false;
  await setEncryptedToken(name, token);
  prefService.removeSetting(name);
  return true;
}

/** Moves tokens that lie among the plain preferences into the credential store. */
export async function shiftOneTimePrefToken(): Promise<void> {
  const [, movedAccessToken] = await Promise.all(["authToken", "x_access_token"].map(sealToken));
  if (!movedAccessToken) return;
  socketEmitter({ type: "initSocket", payload: { initSocket: true, checkForConnection: true } });
}
