import { currentUserNumber } from "@/core/account";
import { inBackground, logFailure } from "@/core/debugLog";
import { device } from "@/device";
import { ExpectedError } from "@/wire/expected";
import { registerForPushes, reportToken } from "./registration";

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

/** Null until the phone has registered. Never rejects, and never waits for a push service. */
function getFireBaseToken(): Promise<string | null> {
  return getToken().catch(() => null);
}

function saveDeviceToken(deviceToken: string, altPushToken = ""): void {
  if (!currentUserNumber() || !deviceToken) return;
  inBackground("Reporting the push token", reportToken(deviceToken, altPushToken));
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

/** Has the phone registered, which nobody waits for. With `skipPrompt` the person is never asked. */
async function init(skipPrompt = false): Promise<void> {
  const mayGoOn = skipPrompt ? await isAuthorized() : await askUnlessAuthorized();
  if (mayGoOn) inBackground("Registering for pushes", registerForPushes());
}

export const PushNotificationService = {
  init,
  initWihoutSave,
  hasPermissions,
  getFireBaseToken,
  getToken,
  saveDeviceToken,
};
