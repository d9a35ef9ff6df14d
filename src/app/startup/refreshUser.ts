import dayjs from "dayjs";
import { apiService } from "@/api";
import { DEVICE_CHANNEL } from "@/api/deviceFields";
import { isConcealing, noteHeard, whenChatsMayShow } from "@/core/appLock";
import { type Asked, askingNow } from "@/core/async/newestWord";
import { followPin } from "@/core/changedPin";
import { type Corvel, corvelService, ownSettings } from "@/core/corvel";
import { callingMedium } from "@/core/corvel/callingMedium";
import { inBackground, tolerate } from "@/core/debugLog";
import { globalState } from "@/core/globalState";
import { navigationEmit, Screens } from "@/core/navigation";
import { prefService } from "@/core/prefs";
import { getAccurateTime } from "@/core/time/clock";
import { dbService } from "@/db";
import { device } from "@/device";
import { setUserKeys } from "@/messaging/keys/keyPairs";
import { PushNotificationService } from "@/services/push/pushNotificationService";
import { settleSecretChange } from "@/services/security/secretChange";
import { addPrimaryDeviceIfNotExist } from "@/services/session/devices";
import { followErasureOrder, isErasureOrdered } from "@/services/session/erasureOrder";
import {
  followOnceReachable,
  holdAgainstReply,
  noteStartsQuestion,
} from "@/services/session/serverCopy";
import type { AccountRecord } from "@/wire/records/account";
import type { SettingWith } from "@/wire/settingViews";
import { APP_BUILD, APP_VERSION } from "@/wire/version";
import { redirectWithNormalFlow } from "./redirect";

/** The account has got other keys on another device. Those of this phone may have changed since it asked. */
function isForeignKey({ publicKey }: AccountRecord, asked: Asked): boolean {
  const isOther = publicKey !== "" && publicKey !== corvelService.get().publicKey;
  return isOther && !ownSettings.isOutrun("publicKey", asked);
}

/**
 * New keys take the linked devices away, and it may be that this phone's data was put back to an earlier state. So they
 * need the PIN.
 */
async function changeKeysForOwner(isDue: () => unknown): Promise<void> {
  await whenChatsMayShow();
  if (!isDue()) return;
  const params = { callBack: redirectWithNormalFlow };
  navigationEmit({ type: "reset", routeName: Screens.DoNotCloseModal, params });
}

/** What each device has for itself. Of its tone the server hears once one is chosen. */
type OfThisDevice = Record<Exclude<SettingWith<"ofDevice">, "messageNotificationSound">, unknown>;

function describeThisRun() {
  return {
    lastUpdate: dayjs(getAccurateTime()).format("ddd, MMM D, YYYY h:mm A"),
    appVersion: APP_VERSION,
    buildVersion: APP_BUILD,
    badge: 0,
  };
}

/** Tells the server of this start and takes over its copy of the account's settings. */
export async function refreshUser(record: Corvel): Promise<void> {
  const userNumber = globalState.currentUser ?? "";
  // After a sign-out or a switch, the reply would be saved into somebody else's record.
  const isStillCurrent = () =>
    corvelService.get() === record && globalState.currentUser === userNumber;
  corvelService.merge(describeThisRun());

  const isOrdered = await isErasureOrdered(userNumber);
  // Elsewhere the connection brings the order, but a decoy stays offline.
  if (isConcealing() && isOrdered) return followErasureOrder(userNumber);
  const deviceToken = await PushNotificationService.getFireBaseToken();
  if (!isStillCurrent()) return;
  const sent = {
    ...describeThisRun(),
    ...(deviceToken && { deviceToken }),
    deviceModel: device.info.model,
    callingMedium: callingMedium(),
  };
  await tolerate("Settling a change of PIN or password", settleSecretChange());
  if (!isStillCurrent()) return;
  const asked = askingNow();
  const adopt = holdAgainstReply(asked);
  const told = {
    ...sent,
    altPushToken: "",
    deviceChannel: DEVICE_CHANNEL,
    osVersion: device.info.osVersion,
    language: prefService.getDefaultLanguage(),
    apkUser: globalState.isSideLoadedApk,
  };
  const reply = apiService.updateUser(told satisfies OfThisDevice);
  noteStartsQuestion(reply);
  const { data: server } = await reply;
  if (!isStillCurrent()) return;

  const saved = tolerate("Saving the account", adopt(server, sent));
  followPin(server.newPin);
  noteHeard();
  inBackground("Registering this device", addPrimaryDeviceIfNotExist());
  inBackground("Moving the reactions", dbService.migrateReactionsToTable());

  const { privateKey, publicKey } = record;
  if (privateKey && publicKey) {
    inBackground("Storing the key pair", setUserKeys({ userNumber, privateKey, publicKey }));
  }
  const isForeign = () => publicKey && isStillCurrent() && isForeignKey(server, asked);
  if (isForeign()) inBackground("Changing the keys", changeKeysForOwner(isForeign));
  // Settings that were changed here meanwhile were left out. The connection won't ask for them, since this start has.
  if (await saved) followOnceReachable();
}
