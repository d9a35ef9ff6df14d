import { socketEmitter } from "@/core/commands";
import { prefs, setEncryptedToken, TOKEN_NAMES, type TokenName } from "@/core/prefs";
import { device } from "@/device";

/** Notes the size at which the device shows text. */
export function checkAndResetNavigation(): void {
  prefs.appFontSize.set(device.display.getFontScale());
}

/** The plain copy is deleted only once the sealed one is safe. Tells whether there was a token. */
async function sealToken(name: TokenName): Promise<boolean> {
  const token = prefs[name].get();
  if (!token) return false;
  await setEncryptedToken(name, token);
  prefs[name].remove();
  return true;
}

/** Moves tokens that lie among the plain preferences into the credential store. */
export async function shiftOneTimePrefToken(): Promise<void> {
  const [movedAccessToken] = await Promise.all(TOKEN_NAMES.map(sealToken));
  if (!movedAccessToken) return;
  socketEmitter({ type: "initSocket", payload: { initSocket: true, checkForConnection: true } });
}
