import { DEVICE_CHANNEL } from "@/api/deviceFields";
import { corvelService } from "@/core/corvel";
import { isSecondStepOwed } from "@/core/corvel/accountSettings";
import { prefService, prefs, secrets } from "@/core/prefs";
import { device } from "@/device";
import { NAMES_WILL_DO, type SocketAuth } from "@/wire/socket/auth";
import { APP_VERSION } from "@/wire/version";
import { heldConfiguration } from "../incoming/heldConfiguration";
import type { HeldEntries } from "../incoming/heldEntries";

/** The server reads little from a line before it has checked the token. */
const MOST_NAMED = 800;

export function buildSocketAuth(userNumber: string, held: HeldEntries): SocketAuth {
  return {
    token: secrets.x_access_token.get(),
    userNumber,
    // Earlier releases left no mark behind for a phone that was closed before its mailed code came.
    isNewUserLoggedIn:
      prefs.isFirstTimeLogin.of(userNumber).get() || isSecondStepOwed(corvelService.get()),
    deviceModel: device.info.model,
    deviceChannel: DEVICE_CHANNEL,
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
    heldConfiguration: heldConfiguration(userNumber),
    heldEntries: [NAMES_WILL_DO, ...[...held.keys()].slice(0, MOST_NAMED)].join(),
  };
}
