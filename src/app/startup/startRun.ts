import { currentUserNumber } from "@/core/account";
import { isConcealing } from "@/core/appLock";
import { EListners } from "@/core/channels";
import { corvelService } from "@/core/corvel";
import { inBackground, tolerate, watchOldLogs } from "@/core/debugLog";
import { callEngine } from "@/core/engines/calls";
import { subscribeTo } from "@/core/events";
import { globalState } from "@/core/globalState";
import { Screens } from "@/core/navigation";
import { prefs } from "@/core/prefs";
import { dbService } from "@/db";
import { device } from "@/device";
import { watchExpiry } from "@/messaging/control/chats/expiry";
import { isErasureDue } from "@/services/erasing/deadline";
import { readLaunchLink } from "@/services/links/launch";
import { watchWithoutPushes } from "@/services/push/ownLook";
import { watchPushRegistration } from "@/services/push/registration";
import { setAndroidScreenSecure } from "@/services/security/screenCapture";
import { watchClock } from "@/services/server/watchClock";
import { catchUpBackup } from "@/services/session/catchUpBackup";
import { handleDeviceChange } from "@/services/session/deviceChange";
import { holdOffline } from "@/transport";
import { tables } from "@/ui/shell/tables";
import { isOneToOne } from "@/wire/chatId";
import { isOn } from "@/wire/json";
import { goOnline, watchLine } from "../lifecycle/line";
import { listenForLinks } from "../openers/links";
import { listenForPushes, resumePendingCall, resumeTappedNotification } from "../openers/pushes";
import { nobodyWaits } from "./nobodyWaits";
import { noteStartingTap } from "./tappedFirst";

function listen(): void {
  watchLine();
  watchClock();
  watchExpiry();
  watchOldLogs();
  listenForLinks();
  watchPushRegistration();
  watchWithoutPushes();
  subscribeTo(EListners.DEVICE_CHANGE_EVENT, (change) =>
    inBackground("Following a device change", handleDeviceChange(change)),
  );
}

/** Ahead of the first call, which then rings at once. */
function getReadyForCalls(): void {
  if (callEngine.isInstalled()) inBackground("Loading the call engine", callEngine.load());
}

/**
 * An account that can be wiped from afar shows nothing before the server is reached. And a reverse PIN has only
 * seconds to tell the friends.
 */
function needsServerAtLock(): boolean {
  const { stealthWipeout, isReversePinEnabled } = corvelService.get();
  return isOn(stealthWipeout) || isOn(isReversePinEnabled);
}

/** Ahead of the PIN, if that takes long. A screen that didn't load says so when it is opened. */
async function loadTappedScreen(): Promise<void> {
  const name = isOneToOne(globalState.tappedChatId) ? Screens.chat : Screens.groupChat;
  await Promise.allSettled([tables.routes[name]?.view.load()]);
}

/** Once for the run, with the database open, the account restored and every room wired. */
export async function startRun(): Promise<void> {
  setAndroidScreenSecure(true);
  // A person may open the app and put it away at once, before this start is through.
  const isInFront = device.appState.current() === "active";
  const leading = noteStartingTap();
  if (isInFront) prefs.isAppActive.set("isActive");
  prefs.JS_CALL_UI_ACTIVE.remove();
  // What has waited for the account would be erased with the rest. `startAccount` goes on then.
  const isHeld = isErasureDue(currentUserNumber());
  if (isHeld) holdOffline();
  listen();

  readLaunchLink();
  resumeTappedNotification();
  listenForPushes();
  resumePendingCall();
  // What came while the app was hidden is still to be read.
  if (isInFront) {
    inBackground("Clearing the notifications", device.notifications.clearPendingNotifcations());
  }
  const account = globalState.currentUser;
  if (!account) return getReadyForCalls();
  // Ahead of the first download.
  inBackground("Clearing broken downloads", dbService.resetMediaDownloadingStatus());
  // An erasure may end without any screen of the account's.
  const isLed = await leading;
  if (isLed) inBackground("Loading the tapped chat's screen", loadTappedScreen());
  if (!isHeld && !needsServerAtLock() && !isLed) await nobodyWaits();
  getReadyForCalls();
  // A sign-in goes online by itself, and so does the return to an app that a decoy has opened, which stays offline.
  if (globalState.currentUser !== account || isConcealing()) return;

  // Ahead of whoever has a chat erased: he doesn't take away what protects its owner.
  await tolerate("Moving the choices of who may save", dbService.takeOverSavingChoices());
  inBackground("Moving the reactions", dbService.migrateReactionsToTable());
  catchUpBackup("app-start");
  if (!isHeld) await goOnline();
}
