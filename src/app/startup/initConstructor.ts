// Imports single files, not `dbService` and `apiService`: everything here loads before the start page.

import { returnToStartPage } from "@/account/login/startPage";
import { setAPIInstance } from "@/api/requests/clients";
import { giveWayToStart } from "@/core/appLock";
import { type Corvel, corvelService } from "@/core/corvel";
import { inBackground, logFailure, writeLogToFile } from "@/core/debugLog";
import { currentEarlyPad, dropEarlyPad } from "@/core/earlyPad";
import { globalState } from "@/core/globalState";
import { keptLock } from "@/core/keptLock";
import { navigationEmit, Screens } from "@/core/navigation";
import { prefs } from "@/core/prefs";
import { beginStart, endStart } from "@/core/state/startedUp";
import { translateText } from "@/core/texts";
import { getAccurateTime } from "@/core/time/clock";
import { dbStorage } from "@/db/settings/dbStorage";
import { showLastNotice } from "../boot/splash";
import { firstScreenShown, revealApp } from "../firstScreen";
import { loadEngines, loadLock, readEnginesAhead } from "../loadEngines";
import { databaseOpened } from "../openDatabase";
import { isFirstVisit } from "./firstVisit";
import { isStartInFront } from "./listOpen";

async function restoreNumber(): Promise<void> {
  // An account's code loads while the worker opens the file.
  await Promise.all([databaseOpened, prefs.currentUser.get() && loadLock()]);
  // Without a number in the table, the record may still be found through the preference.
  await dbStorage.getCurrentUserNumber().then(
    () => writeLogToFile(`GET_CURRENT_USER_FROM_STORAGE ${globalState.currentUser}`),
    (error: unknown) => logFailure("REDIRECT_CATCH", error),
  );
}

async function restoreAccount(): Promise<Corvel> {
  if (!isFirstVisit()) await restoreNumber();
  const lock = prefs.currentUser.get() ? await loadLock() : undefined;
  const reading = corvelService.init();
  // In a later turn, or it would go ahead of the record, which the PIN waits for.
  if (lock) setTimeout(lock.readListAhead);
  const record = await reading;
  writeLogToFile(`USER_INITIALIZED: ${globalState.currentUser}`);
  await setAPIInstance();
  return record;
}

async function showStartPage(): Promise<void> {
  if (!isFirstVisit()) return returnToStartPage();
  navigationEmit({ type: "reset", routeName: Screens.initSelectionPage });
}

/** The rest loads while the PIN is typed. What follows a PIN waits until it is known what else is due. */
async function startBehindLock(record: Corvel): Promise<void> {
  beginStart();
  globalState.isMovedForward = false;
  // A full phone may not have stored that this account has made way for another. The digits are for that one's PIN.
  if (keptLock().isForSignIn) dropEarlyPad();
  const isTyping = currentEarlyPad()?.hasDigits();
  const first = (await loadLock()).lockAhead();
  const isLocked = first === "lock";
  if (isLocked) revealApp();
  if (first !== "list" && !isTyping) readEnginesAhead();
  try {
    if (first) await (await import("./listFirst")).bringList(first, isTyping);
    const rest = await loadRest();
    await rest.startSignedIn(record);
  } catch (error) {
    // Behind the lock, or opened by the PIN, lies the chat list by now, or the chat of a tapped notification. So the lock
    // stays, and only a new page goes on.
    if (!isStartInFront()) {
      logFailure("Starting what follows the lock", error);
      showLastNotice(translateText("SCREEN_NOT_LOADED"), translateText("TRY_AGAIN"));
      return;
    }
    // The start offers another try.
    if (isLocked) giveWayToStart();
    throw error;
  } finally {
    endStart();
  }
}

async function loadRest() {
  await loadEngines();
  return import("./startAccount");
}

/** Decides from what is stored alone, so that the app opens without a network. */
export async function initConstructor(): Promise<void> {
  prefs.STARTUP_LOG_FILENAME.set(`YARVO_STARTUP_${Math.floor(getAccurateTime())}`);
  const record = await restoreAccount();
  if (record.isLoggedIn) return startBehindLock(record);

  await showStartPage();
  // A pad that a quick login goes on under is there already.
  const afterStartPage = (currentEarlyPad() ? Promise.resolve() : firstScreenShown()).then(
    loadRest,
  );
  inBackground(
    "Finishing the start",
    afterStartPage.then((rest) => rest.startSignedOut()),
  );
}
