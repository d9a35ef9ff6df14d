/*
 * Gets the opened app going in one pass: it registers the listeners, takes up whatever launched
 * the app, tidies the account's data and finally connects. Without a signed-in user it stops after
 * the launch steps. The slower jobs run in the background, while the waiting messages are awaited
 * because connecting has to come after them.
 */
import { EListners } from "@/core/channels";
import { inBackground } from "@/core/debugLog";
import { callEngine } from "@/core/engines/calls";
import { subscribeTo } from "@/core/events";
import { globalState } from "@/core/globalState";
import { prefs } from "@/core/prefs";
import { dbService } from "@/db";
import { device } from "@/device";
import { watchExpiry } from "@/messaging/control/chats/expiry";
import { readLaunchLink } from "@/services/links/launch";
import { watchWithoutPushes } from "@/services/push/ownLook";
import { watchPushRegistration } from "@/services/push/registration";
import { setAndroidScreenSecure } from "@/services/security/screenCapture";
import { tolerate } from "@/services/session/tolerate";
import { setSystemTimezone } from "@/services/texts/timePatterns";
import { listenForLinks } from "../openers/links";
import { listenForPushes, resumePendingCall, resumeTappedNotification } from "../openers/pushes";
import { catchUpBackup, connect, takeWaitingMessages, watchAppState } from "./appState";
import { handleDeviceChange } from "./deviceChange";

function listen(): void {
  watchAppState();
  watchExpiry();
  listenForLinks();
  watchPushRegistration();
  watchWithoutPushes();
  subscribeTo(EListners.DEVICE_CHANGE_EVENT, (change) =>
    inBackground("Following a device change", handleDeviceChange(change)),
  );
  // Ahead of the first call, which then rings at once.
  if (callEngine.isInstalled()) inBackground("Loading the call engine", callEngine.load());
}

/** Once for the run, with the database open, the account restored and every room wired. */
export async function startUp(): Promise<void> {
  // A function and not a value, as it is asked twice with an await in between, and the app may
  // have left the foreground by the second time.
  const isActive = () => device.appState.current() === "active";
  setSystemTimezone();
  setAndroidScreenSecure(true);
  if (isActive()) prefs.isAppActive.set("isActive");
  prefs.JS_CALL_UI_ACTIVE.remove();
  listen();

  readLaunchLink();
  resumeTappedNotification();
  listenForPushes();
  resumePendingCall();
  inBackground("Clearing the notifications", device.notifications.clearPendingNotifcations());
  // The steps below work on an account's data, whereas links, pushes and a pending call above are
  // taken up even when nobody is signed in.
  if (!globalState.currentUser) return;

  inBackground("Moving the reactions", dbService.migrateReactionsToTable());
  inBackground("Clearing broken downloads", dbService.resetMediaDownloadingStatus());
  catchUpBackup("app-start");
  // Connecting waits for this to end, so waiting messages are taken before the line opens.
  await tolerate("Taking the waiting messages", takeWaitingMessages());
  if (isActive()) connect();
}
