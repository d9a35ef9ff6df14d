import { finishAskedDeletion, finishAskedDeletions } from "@/account/verifyPin/deleteAccount";
import { apiService } from "@/api";
import { currentUserNumber } from "@/core/account";
import { watchAccount } from "@/core/async/lateReplies";
import { countMissedCalls } from "@/core/chats/missedCalls";
import type { Corvel } from "@/core/corvel";
import { deleteOldLogs, inBackground, tolerate } from "@/core/debugLog";
import { keepDeviceLogs } from "@/core/deviceLogs";
import { prefs } from "@/core/prefs";
import { translateText } from "@/core/texts";
import { whenIdle } from "@/core/time/idle";
import { dbService, dbStorage } from "@/db";
import { device } from "@/device";
import { exchangeProtections } from "@/messaging/chats/settings";
import { getPendingMediaUpdatesAndProcessThem } from "@/messaging/files/localFiles";
import { isSelfDestructDue } from "@/services/erasing/deadline";
import { checkDirectory } from "@/services/files/folders";
import { checkBizLinkPress } from "@/services/links/launch";
import {
  NotificationPermissions,
  PushNotificationService,
} from "@/services/push/pushNotificationService";
import {
  eraseBeforeShowing,
  executeSelfDestructProcedure,
} from "@/services/retention/selfDestruct";
import { finishReversePin } from "@/services/security/reversePin";
import { settleOnceReachable } from "@/services/security/secretChange";
import { addScreenLogToServer, ESCREENACTIVITIES } from "@/services/server/activity";
import { getMaintenanceStatus } from "@/services/server/maintenance";
import { initAppMetaData } from "@/services/server/settings";
import { finishOwedRemovals } from "@/services/session/owedRemovals";
import { addUpdateAccountsInSharedPreferences } from "@/services/session/rememberedList";
import { endHold } from "@/transport";
import { oncePageIsIdle } from "@/ui/kit/oncePageIsIdle";
import { showStartNotice } from "../boot/splash";
import { goOnline } from "../lifecycle/line";
import { nobodyWaits } from "./nobodyWaits";
import { noteCallingMedium, redirectWithNormalFlow } from "./redirect";
import { refreshUser } from "./refreshUser";

type Errands = Record<string, () => Promise<unknown>>;

/** Started in their order; none waits for another, and a failure ends only its own. */
function runErrands(errands: Errands): void {
  for (const [what, errand] of Object.entries(errands)) inBackground(what, errand());
}

async function reportLanding(isLoggedIn: boolean): Promise<void> {
  await apiService.getUnAuthToken("Initializing:page");
  inBackground("Loading the app's settings", initAppMetaData());
  await addScreenLogToServer(ESCREENACTIVITIES.LANDING_SCREEN);
  if (!isLoggedIn) await addScreenLogToServer(ESCREENACTIVITIES.SELECTION_SCREEN);
}

async function copyRememberedAccountsOnce(): Promise<void> {
  const done = prefs.REMEMBERED_ACCOUNTS_MOVED_TO_PREFERENCES;
  if (done.get()) return;
  for (const { userName, userNumber } of await dbService.getLastFiveRememberdAccount()) {
    await addUpdateAccountsInSharedPreferences({ userName, userNumber });
  }
  done.set(true);
}

async function repairChatIds(): Promise<void> {
  const done = prefs.isDotZeroHandled.of(currentUserNumber());
  await dbService.getAllConversationsWithDotZero();
  done.set(true);
}

async function forgetSkippedPermission(): Promise<void> {
  const state = await PushNotificationService.hasPermissions();
  if (state < NotificationPermissions.AUTHORIZED) return;
  await PushNotificationService.initWihoutSave();
  await dbStorage.deleteDBStorage("skippedNotificationPermission");
}

/** Only a phone with an account has something to erase. */
async function keepRoomForErasures(): Promise<void> {
  whenIdle(() => inBackground("Keeping room for erasures", device.lastingStorage.keepRoom()));
}

const EVERY_START: Errands = {
  "Removing accounts": finishOwedRemovals,
  "Resuming the wipes": getPendingMediaUpdatesAndProcessThem,
  "Erasing what is due": executeSelfDestructProcedure,
  "Finishing a deletion": finishAskedDeletions,
  "Getting ready to write files": () => oncePageIsIdle().then(device.files.getReady),
  "Making the media folder": checkDirectory,
  "Keeping the phone's logs": async () => keepDeviceLogs(),
  "Removing old logs": deleteOldLogs,
  "Copying the remembered accounts": copyRememberedAccountsOnce,
  "Dropping friends' pictures from the settings": dbService.dropPicturesFromCopies,
  "Shortening the chats' entries in the settings": dbService.shortenEntries,
};

/** What follows the start page. */
export function startSignedOut(): void {
  // A sign-out that was cut short may have left the account's number.
  endHold();
  runErrands({
    "Reporting the landing": () => reportLanding(false),
    "Checking maintenance": getMaintenanceStatus,
    "Following a business link": () => checkBizLinkPress(false),
    ...EVERY_START,
  });
}

export async function startSignedIn(record: Corvel): Promise<void> {
  const isSameAccount = watchAccount();
  // Before anything is shown. Either may sign the account out, which starts the app over.
  if (prefs.REMOVAL_OWED.of(currentUserNumber()).get()) {
    // The friends of a deleted account have still to hear of it, and only it can tell them.
    await tolerate("Finishing a deletion", finishAskedDeletion(currentUserNumber()));
    await finishOwedRemovals();
  }
  if (isSelfDestructDue()) showStartNotice(translateText("SELF_DESTRUCT_DUE"));
  await eraseBeforeShowing();
  const wasHeldOffline = endHold();
  if (!isSameAccount()) return;
  if (wasHeldOffline) inBackground("Going online", goOnline());
  // Ahead of the first PIN, since a decoy would put it off.
  inBackground("Finishing a reverse PIN", finishReversePin());

  inBackground("Loading the friends' pictures", dbService.loadPicturesOfChats());
  // Ahead of the routing: where the PIN may be skipped, the unlock looks for the link at once.
  inBackground("Keeping a business link", checkBizLinkPress(true));
  noteCallingMedium(record);
  redirectWithNormalFlow();
  // Apart from the start: if that fails, the lock goes for another try, and by now the chat list is behind it.
  inBackground("Beginning the errands", beginErrands(record));
}

async function beginErrands(record: Corvel): Promise<void> {
  const isSameAccount = watchAccount();
  await nobodyWaits();
  if (!isSameAccount()) return;
  runErrands({
    "Loading the chats": () => dbService.getConversations(),
    "Loading the friends": () => dbService.getAllMyFriendsAndStoreInMemory(),
    "Reporting the landing": () => reportLanding(true),
    "Renewing the token": () => apiService.getAuthToken(),
    "Settling a change of PIN or password": settleOnceReachable,
    "Repairing chat ids": repairChatIds,
    "Noting the notification permission": forgetSkippedPermission,
    "Refreshing the user": () => refreshUser(record),
    "Agreeing on protections": exchangeProtections,
    "Counting the missed calls": countMissedCalls,
    "Keeping room for erasures": keepRoomForErasures,
    ...EVERY_START,
  });
}
