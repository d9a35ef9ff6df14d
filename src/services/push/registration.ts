/** Keeps the phone's address for pushes in step with who may be told here. */
import { apiService } from "@/api";
import { DEVICE_CHANNEL } from "@/api/deviceFields";
import { isRefused } from "@/api/errors";
import { currentUserNumber } from "@/core/account";
import { isConcealing, mayShowChats, subscribeToLock } from "@/core/appLock";
import { withDeadline } from "@/core/async/deadline";
import { watchAccount } from "@/core/async/lateReplies";
import { type Corvel, corvelService, ownRecord } from "@/core/corvel";
import { inBackground, logFailure } from "@/core/debugLog";
import { prefs } from "@/core/prefs";
import { isSocketConnected, socketState } from "@/core/state/socket";
import { device } from "@/device";
import { pushWords } from "@/messaging/control/notices/words";
import { APP_VERSION } from "@/wire/version";

/**
 * Without the internet a browser may never answer, and the next try can't wait for that. On a first visit over a slow
 * line the answer comes after minutes: it still counts, since the phone may have been put away by then.
 */
const PUSH_SERVICE_WAIT_MS = 30_000;

/**
 * `off`: the person wants no push service, or the app is locked. `uninstalled`: only an installed app
 * may show notifications here. `unreachable`: the browser has no push service, or it can't be reached.
 * `unwanted`: this server doesn't send to it.
 */
export type PushState = "on" | "off" | "refused" | "uninstalled" | "unreachable" | "unwanted";

/** Stores a push token and reports it to the server. */
export async function reportToken(deviceToken: string, altPushToken = ""): Promise<void> {
  await corvelService.set({ deviceToken });
  await apiService.updateUserDevicesInfo({
    deviceToken,
    altPushToken,
    deviceModel: device.info.model,
    deviceChannel: DEVICE_CHANNEL,
    osVersion: device.info.osVersion,
    VoipToken: prefs.VOIP_PUSH_TOKEN.get(),
    appVersion: APP_VERSION,
  });
}

const wantsNoService = () => corvelService.get().nDeliveryType === "slow";

async function register(account: string): Promise<PushState> {
  const isSameAccount = watchAccount();
  const isWanted = () => isSameAccount() && !isConcealing() && !wantsNoService();
  const key = await apiService.getPushKey();
  if (!isWanted()) return "off";
  // First, so that an app that ends now leaves no subscription whose pushes show nothing.
  await device.notifications.allowPushes({ account, words: pushWords() });
  const token = await device.notifications.subscribeToPushes(key);
  // The phone has one subscription, and it is the next account's by now.
  if (!isSameAccount() && currentUserNumber()) return "off";
  // If the person has entered the decoy PIN or chosen otherwise meanwhile, this new subscription
  // has to be silenced too.
  if (!isWanted()) {
    await device.notifications.silencePushes();
    return "off";
  }
  await reportToken(token);
  reported = { token, session: corvelService.get().authToken };
  // It may have taken longer than anybody waits for it.
  latest = "on";
  return "on";
}

/** The registration of this run, with its account. */
let registered: { account: string; state: Promise<PushState> } | undefined;
/** The address that the server has had from this run, and the session's token at that time. */
let reported: { token: string; session: Corvel["authToken"] } | undefined;

/**
 * A browser may give the phone another address at any time, and pushes to the old one are lost. The server forgets it
 * with a session that somebody ends elsewhere, or as it is restored from a backup. The phone then needs another token.
 */
async function noticeLostAddress(): Promise<void> {
  const known = reported;
  if (!known) return;
  const current = await device.notifications.getPushToken().catch(() => known.token);
  const isKept = current === known.token && corvelService.get().authToken === known.session;
  if (!isKept && reported === known) registered = reported = undefined;
}

async function attempt(account: string): Promise<PushState> {
  try {
    const state = await withDeadline(register(account), PUSH_SERVICE_WAIT_MS, "The push service");
    // What has kept it off may be over by the next time.
    if (state === "off" && registered?.account === account) registered = undefined;
    return state;
  } catch (error) {
    if (registered?.account === account) registered = undefined;
    logFailure("Registering for pushes", error);
    return isRefused(error) ? "unwanted" : "unreachable";
  }
}

/** Slow notifications may have been chosen on another device, and this one is still registered. */
async function giveUpService(): Promise<void> {
  if (await device.notifications.getPushToken()) await silencePushes();
}

async function updateRegistration(): Promise<PushState> {
  await noticeLostAddress();
  const account = currentUserNumber();
  if (device.notifications.checkPermission() <= 0) {
    // The browser has dropped its subscription with the permission.
    registered = undefined;
    const isPhonesTab = device.lastingStorage.placeToInstall() === "homeScreen";
    return isPhonesTab ? "uninstalled" : "refused";
  }
  if (!account || !mayShowChats()) return "off";
  if (wantsNoService()) {
    inBackground("Giving up the push service", giveUpService());
    return "off";
  }
  if (registered?.account !== account) registered = { account, state: attempt(account) };
  return registered.state;
}

let latest: PushState | undefined;

/** What the last registration came to. The next one may take as long as the browser's push service does. */
export const lastPushState = () => latest;

/**
 * Registers once a run, and again after a failure or once the address may be lost. Never asks the person, and
 * never rejects.
 */
export async function registerForPushes(): Promise<PushState> {
  latest = await updateRegistration();
  return latest;
}

/** After a sign-out, under the decoy PIN, and for whoever wants no push service. */
export function silencePushes(): Promise<void> {
  registered = reported = latest = undefined;
  return device.notifications.silencePushes();
}

/**
 * The real PIN restores the registration that the decoy PIN has silenced. A phone without a lock
 * may stay open for days. Meanwhile it may get a line at last, or another address from its browser,
 * or another device may choose how messages are announced.
 */
export function watchPushRegistration(): void {
  const follow = () => inBackground("Registering for pushes", registerForPushes());
  subscribeToLock(() => mayShowChats() && follow());
  socketState.subscribe(() => isSocketConnected() && follow());
  let last = ownRecord.get();
  ownRecord.subscribe(() => {
    const { userNumber, nDeliveryType } = last;
    last = ownRecord.get();
    // The home screen registers an account that has just signed in.
    if (userNumber === last.userNumber && nDeliveryType !== last.nDeliveryType) follow();
  });
}
