import { apiService } from "@/api";
import { DEVICE_CHANNEL } from "@/api/deviceFields";
import { corvelService } from "@/core/corvel";
import { inBackground, logFailure } from "@/core/debugLog";
import { prefs } from "@/core/prefs";
import { device } from "@/device";
import { ExpectedError } from "@/wire/expected";
import { APP_VERSION } from "@/wire/version";

export const NotificationPermissions = {
  NOT_DETERMINED: -1,
  DENIED: 0,
  AUTHORIZED: 1,
  PROVISIONAL: 2,
} as const;

async function hasPermissions(): Promise<number> {
  return device.notifications.checkPermission();
}

const isAuthorized = async () => (await hasPermissions()) === NotificationPermissions.AUTHORIZED;

async function getToken(): Promise<string> {
  const token = await device.notifications.getPushToken();
  if (!token) throw new ExpectedError("This device has no push token");
  return token;
}

/** Null where no push service stands behind the app. Never rejects. */
function getFireBaseToken(): Promise<string | null> {
  return getToken().catch(() => null);
}

function saveDeviceToken(deviceToken: string, altPushToken = ""): void {
  if (!corvelService.get().userNumber || !deviceToken) return;
  inBackground("Saving the push token", corvelService.set({ deviceToken }));
  const report = apiService.updateUserDevicesInfo({
    deviceToken,
    altPushToken,
    deviceModel: device.info.model,
    deviceChannel: DEVICE_CHANNEL,
    osVersion: device.info.osVersion,
    VoipToken: prefs.VOIP_PUSH_TOKEN.get(),
    appVersion: APP_VERSION,
  });
  inBackground("Reporting the push token", report);
}

/** False when the question could not be put; a no is an answer like any other. */
async function askUnlessAuthorized(): Promise<boolean> {
  try {
    if (!(await isAuthorized())) await device.notifications.requestPermission();
    return true;
  } catch (error) {
    logFailure("Asking for notifications", error);
    return false;
  }
}

async function initWihoutSave(): Promise<void> {
  await askUnlessAuthorized();
}

/** Obtains, stores and reports the token. With `skipPrompt` the person is never asked. */
async function init(skipPrompt = false): Promise<void> {
  const mayGoOn = skipPrompt ? await isAuthorized() : await askUnlessAuthorized();
  if (mayGoOn) saveDeviceToken((await getFireBaseToken()) ?? "");
}

export const PushNotificationService = {
  init,
  initWihoutSave,
  hasPermissions,
  getFireBaseToken,
  getToken,
  saveDeviceToken,
};
