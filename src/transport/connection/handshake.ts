import { apiService } from "@/api";
import { RefusalError, refusalCode } from "@/api/errors";
import { hasPassed } from "@/api/requests/userToken";
import { corvelService } from "@/core/corvel";
import { inBackground } from "@/core/debugLog";
import { globalState } from "@/core/globalState";
import { prefService, prefs, secrets } from "@/core/prefs";
import { device } from "@/device";
import type { SocketAuth } from "@/wire/socket/auth";
import { APP_VERSION } from "@/wire/version";
import type { HeldEntries } from "../incoming/heldEntries";
import { transportPorts } from "../ports";

/** The server reads little from a line before it has checked the token. */
const MOST_NAMED = 800;

export function buildSocketAuth(userNumber: string, held: HeldEntries): SocketAuth {
  return {
    token: secrets.x_access_token.get(),
    userNumber,
    isNewUserLoggedIn: globalState.isFirstTimeLogin ?? false,
    deviceModel: device.info.model,
    deviceChannel: "android",
    deviceUdid: device.info.uniqueId,
    requireFriends: false,
    language: prefService.getDefaultLanguage(),
    getAllMessages: true,
    sessionTokenExpiry: prefs.bucketExpiry.get() || null,
    deliveryReportsCache: true,
    isSecure: true,
    getAllMessagesV3: true,
    isDataEncrypted: true,
    isPrimary: true,
    appVersion: APP_VERSION,
    heldEntries: [...held.keys()].slice(0, MOST_NAMED).join(),
  };
}

export function isTokenDue(): boolean {
  return hasPassed(corvelService.get().authTokenRefreshDate);
}

/** The device was forgotten, or the account is gone. */
const FORGOTTEN = ["device_unknown", "user_not_found"];
/** Or the PIN or password was changed elsewhere. */
const FINAL_REFUSALS = ["invalid-creds", ...FORGOTTEN];
/** Time enough to store a password that this very phone is changing. */
const PATIENCE_MS = 8000;

let refused: { password: unknown; since: number } | undefined;

/** Trying on would leave the phone "connecting" for ever. */
function giveUpIfFinal(error: unknown, password: unknown): void {
  const code = error instanceof RefusalError ? String(refusalCode(error.data)) : "";
  if (!FINAL_REFUSALS.includes(code)) return;
  if (password !== corvelService.get().password) return;
  if (!refused || refused.password !== password) refused = { password, since: Date.now() };
  if (Date.now() - refused.since < PATIENCE_MS) return;
  refused = undefined;
  const isForgotten = FORGOTTEN.includes(code);
  inBackground("Leaving an ended session", transportPorts.leaveEndedSession({ isForgotten }));
}

/** Calls that overlap share one request. */
export async function refreshToken(): Promise<void> {
  await apiService.setAPIInstance();
  const { password } = corvelService.get();
  try {
    await apiService.getAuthToken(true);
    refused = undefined;
  } catch (error) {
    giveUpIfFinal(error, password);
    throw error;
  }
}
