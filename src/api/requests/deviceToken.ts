/*
 * Keeps the device token in the preferences and builds the device clients from it. A stored token
 * is used until its refresh date has passed; otherwise, or when forced, a new one is fetched with
 * the device's fields, stored, and put into the clients. Failures are retried after a pause, up to
 * a shared limit.
 */
import { delay } from "@/core/async/deadline";
import { globalState } from "@/core/globalState";
import { navigationEmit, Screens } from "@/core/navigation";
import { prefs } from "@/core/prefs";
import { deviceFields } from "../deviceFields";
import { RefusalError, refusalCode } from "../errors";
import { buildDeviceClients, clientIn, hasClient, setAPIInstance } from "./clients";
import { accepted, filledText } from "./reply";
import { sendRenewing } from "./userForms";
import { hasPassed, tokenRefreshDate } from "./userToken";

const RETRY_PAUSE_MS = 1000;
/** Counted over the life of the process, so that a server in trouble isn't besieged. */
const MAX_FAILURES = 6;

/** Resolves once the clients for requests before sign-in carry a device token. */
export async function getUnAuthToken(_tag?: string, force = false): Promise<void> {
  const token = prefs.UNAUTH_TOKEN.get();
  const refreshDate = prefs.UNAUTH_TOKEN_REFRESH_DATE.get();
  if (!force && token && refreshDate && !hasPassed(refreshDate)) buildDeviceClients(token);
  else await proceedGetUnAuthToken();
}

export function storedDeviceToken(): string {
  return prefs.UNAUTH_TOKEN.get();
}

export async function postDeviceFields(): Promise<unknown> {
  // Signing out drops the client that this request travels on.
  if (!hasClient("apiClient")) await setAPIInstance();
  const body = { userNumber: "", ...deviceFields() };
  return sendRenewing(() => clientIn("apiClient"), { method: "POST", path: "auth/device", body });
}

async function proceedGetUnAuthToken(): Promise<void> {
  // Taken before the request, so that a slow answer can't stretch the token's use.
  const refreshDate = tokenRefreshDate();
  try {
    // An empty token doesn't fit `filledText`, and is retried like any other failure.
    const { data: token } = await accepted(postDeviceFields(), filledText);
    prefs.UNAUTH_TOKEN.set(token);
    prefs.UNAUTH_TOKEN_REFRESH_DATE.set(refreshDate);
    buildDeviceClients(token);
  } catch (error) {
    if (error instanceof RefusalError && refusalCode(error.data) === "device_blocked") {
      navigationEmit({ type: "reset", routeName: Screens.deviceBlocked });
      throw error;
    }
    await delay(RETRY_PAUSE_MS);
    // The sixth failure is thrown, after its own pause. Success doesn't lower the count: once it
    // stands at six, a later call gives up at its first failure.
    globalState.authErrorCount += 1;
    if (globalState.authErrorCount >= MAX_FAILURES) throw error;
    await proceedGetUnAuthToken();
  }
}
