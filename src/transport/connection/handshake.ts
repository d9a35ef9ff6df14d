import { apiService } from "@/api";
import { hasPassed } from "@/api/requests/userToken";
import { corvelService } from "@/core/corvel";
import { globalState } from "@/core/globalState";
import { prefService, prefs, secrets } from "@/core/prefs";
import { device } from "@/device";
import type { SocketAuth } from "@/wire/socket/auth";
import { APP_VERSION } from "@/wire/version";

export function buildSocketAuth(userNumber: string): SocketAuth {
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
  };
}

export function isTokenDue(): boolean {
  return hasPassed(corvelService.get().authTokenRefreshDate);
}

/** Calls that overlap share one request. */
export async function refreshToken(): Promise<void> {
  await apiService.setAPIInstance();
  await apiService.getAuthToken(true);
}
