// Imports single files, not `dbService` and `apiService`: everything here loads before the start page.

import { returnToStartPage } from "@/account/login/startPage";
import { setAPIInstance } from "@/api/requests/clients";
import { setPinLockShown } from "@/core/appLock";
import { type Corvel, corvelService } from "@/core/corvel";
import { inBackground, logFailure, writeLogToFile } from "@/core/debugLog";
import { globalState } from "@/core/globalState";
import { navigationEmit, Screens } from "@/core/navigation";
import { prefs } from "@/core/prefs";
import { beginStart, endStart } from "@/core/state/startedUp";
import { getAccurateTime } from "@/core/time/clock";
import { dbStorage } from "@/db/settings/dbStorage";
import { tables } from "@/ui/shell/tables";
import { firstScreenShown, revealApp } from "../firstScreen";
import { loadEngines, loadLock } from "../loadEngines";
import { databaseOpened } from "../openDatabase";
import { isFirstVisit } from "./firstVisit";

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
  if (prefs.currentUser.get()) await loadLock();
  const record = await corvelService.init();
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
  const isLocked = (await loadLock()).lockAhead();
  if (isLocked) revealApp();
  try {
    const rest = await loadRest();
    // So that it is drawn at one go. Whoever opens it hears of a failure.
    tables.routes.messages?.view.load().catch(() => {});
    await rest.startSignedIn(record);
  } catch (error) {
    // The start offers another try.
    if (isLocked) setPinLockShown(false);
    throw error;
  } finally {
    endStart();
  }
}

async function loadRest() {
  const [rest] = await Promise.all([import("./startAccount"), loadEngines()]);
  return rest;
}

/** Decides from what is stored alone, so that the app opens without a network. */
export async function initConstructor(): Promise<void> {
  prefs.STARTUP_LOG_FILENAME.set(`YARVO_STARTUP_${Math.floor(getAccurateTime())}`);
  const record = await restoreAccount();
  if (record.isLoggedIn) return startBehindLock(record);

  await showStartPage();
  const afterStartPage = firstScreenShown().then(loadRest);
  inBackground(
    "Finishing the start",
    afterStartPage.then((rest) => rest.startSignedOut()),
  );
}
