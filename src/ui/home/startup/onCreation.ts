/** Every signed-in start passes the home screen, so it carries these one-off chores. */

import { finishUntoldMove } from "@/account/login/flow/deviceMove";
import { currentUserNumber } from "@/core/account";
import { isShut } from "@/core/appLock";
import { countMissedCalls } from "@/core/chats/missedCalls";
import { inBackground, writeLogToFile } from "@/core/debugLog";
import { globalState } from "@/core/globalState";
import { prefs } from "@/core/prefs";
import { dbService, dbStorage } from "@/db";
import { device } from "@/device";
import { checkPushClicked } from "@/messaging/control/notices/tappedPush";
import { processStoredCallLogs } from "@/services/callLogs/processStored";
import { fetchAllGroupChatPrefrences } from "@/services/chat/groupKeyMigration";
import { resetFriendColors } from "@/services/contacts/resetFriendColors";
import { checkIfNotificationOpened } from "@/services/links/notificationTap";
import { PushNotificationService } from "@/services/push/pushNotificationService";
import { addScreenLogToServer, ESCREENACTIVITIES } from "@/services/server/activity";
import { catchUpBackup } from "@/services/session/catchUpBackup";
import { offerPictureTour } from "../tours/pictureTour";

/**
 * How long globalState.isFromLogin stays true after the home screen has started.
 */
const FROM_LOGIN_MS = 3300;
/**
 * The setting that marks a skipped permission. It is deleted once the registration has gone
 * through.
 */
const SKIPPED_NOTIFICATIONS = "skippedNotificationPermission";

async function loadWallpaper(): Promise<void> {
  // Without a wallpaper the theme is an empty path and both bubbles get their standard colours.
  // Each colour falls back by itself, so a wallpaper may set just one.
  const wallpaper = await dbService.getGlobalWallpaper();
  const { colors } = globalState;
  globalState.globalTheme = wallpaper?.path ?? "";
  colors.myChatBubble = wallpaper?.chatBubbleColors?.right ?? colors.pureBlue;
  colors.otherUserChatBubble = wallpaper?.chatBubbleColors?.left ?? colors.otherChatBgSingleColor;
}

/**
 * Both checks run in one chore, in this order: if the first throws, the second is not reached.
 */
async function followTappedNotification(): Promise<void> {
  checkIfNotificationOpened();
  await checkPushClicked();
}

/**
 * Only sets a timer and returns, so the flag is still true for the chores started after this one.
 */
async function endSignIn(): Promise<void> {
  if (!globalState.isFromLogin) return;
  setTimeout(() => {
    globalState.isFromLogin = false;
  }, FROM_LOGIN_MS);
}

/**
 * The account may have been left in the middle of a restore, and the server may not have named its
 * backup yet.
 */
async function catchUpAfterSignIn(): Promise<void> {
  // The flag is read as soon as the chore is called. Behind a long wait it could already be false,
  // and the catching up would be left out.
  if (globalState.isFromLogin) catchUpBackup("app-start");
}

/** Whoever skipped the permission isn't asked again, but may have given it since. */
async function registerForPushes(account: string): Promise<void> {
  // Whoever never skipped goes straight on. After a skip, a permission value of 0 or less ends the
  // chore and leaves the mark for the next start.
  const wasSkipped = await dbService.getSettingByName(SKIPPED_NOTIFICATIONS);
  if (wasSkipped && (await PushNotificationService.hasPermissions()) <= 0) return;
  // A tap at the lock, or on the start page, has another purpose.
  await device.notifications.untilAskable(() => currentUserNumber() === account && !isShut());
  await PushNotificationService.init();
  // Comes after init, so a registration that fails keeps the mark and the next start checks the
  // permission again.
  if (wasSkipped) await dbStorage.deleteDBStorage(SKIPPED_NOTIFICATIONS);
}

/**
 * The flag is kept per account, and this chore only reads it.
 */
async function moveGroupKeys(account: string): Promise<void> {
  if (!prefs.isGroupKeysShifted.of(account).get()) await fetchAllGroupChatPrefrences();
}

/**
 * The keys are the names under which inBackground runs the chores, and they start in this order. A
 * chore has to report failure through its promise: one that throws while being called would end
 * the loop in startHome before the rest have begun.
 */
const CHORES: Record<string, (account: string) => Promise<unknown>> = {
  "Reporting the previous device": finishUntoldMove,
  "Loading the wallpaper": loadWallpaper,
  "Reporting the visit": () => addScreenLogToServer(ESCREENACTIVITIES.HOME_SCREEN),
  "Following a notification": followTappedNotification,
  "Ending the sign-in": endSignIn,
  "Catching up with the backup": catchUpAfterSignIn,
  "Offering the picture tour": offerPictureTour,
  "Registering for pushes": registerForPushes,
  "Logging the calls of an earlier run": processStoredCallLogs,
  "Counting missed calls": countMissedCalls,
  "Resetting friend colours": () => resetFriendColors(),
  "Moving group keys": moveGroupKeys,
};

/** No chore waits for another or can stop it. */
export function startHome(): void {
  // Read once, so that the chores that take an account all work for the same one, even if another
  // is opened while they wait.
  const account = currentUserNumber();
  writeLogToFile("Home screen loaded");
  for (const [what, chore] of Object.entries(CHORES)) inBackground(what, chore(account));
}
