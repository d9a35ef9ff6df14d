import { requireCurrentUser } from "@/core/account";
import { setHeldUp } from "@/core/appLock";
import { EListners } from "@/core/channels";
import { getYarvoHelperSettingForUser } from "@/core/corvel/accountSettings";
import { writeLogToFile } from "@/core/debugLog";
import { emitLocalEvent } from "@/core/events";
import { globalState } from "@/core/globalState";
import { navigationEmit, Screens } from "@/core/navigation";
import { prefs } from "@/core/prefs";
import { dbService } from "@/db";
import { APP_BUILD } from "@/wire/version";

let isPutOff = false;

/**
 * For a phone without room for the release that the server demands: its owner has to get to the chats that he would erase.
 * The next start asks again. All locks are back when this returns.
 */
export function putOffUpdate(): void {
  isPutOff = true;
  globalState.currentStoreVersion = Number(APP_BUILD);
  // The update screen has taken the place of the chat list.
  globalState.isMovedForward = false;
  emitLocalEvent(EListners.lockChanged);
}

/** Stops a build that the server no longer serves at the update screen, in place of all others. */
export function showUpdateModal(): void {
  if (isPutOff) globalState.currentStoreVersion = Number(APP_BUILD);
  if (globalState.currentStoreVersion <= Number(APP_BUILD)) return;
  // The chats are replaced before the locks lift, so that they are never uncovered.
  navigationEmit({ type: "reset", routeName: Screens.UpdateScreen });
  emitLocalEvent(EListners.lockChanged);
}

/** Offers a newer build to one that the server still serves. */
export function showOptionalUpdate(): void {
  if (globalState.optionalCurrentStoreVersion <= Number(APP_BUILD)) return;
  globalState.optionalUpdateAvailable = true;
  emitLocalEvent(EListners.optionalUpdate);
}

/** Shows the do-not-close notice while the account's keys are changed, then the chats. */
function navigateToUpdateYarvoPage(): void {
  const callBack = () => {
    // The notice is taken down first, so that the chats are never uncovered.
    setHeldUp(false);
    navigationEmit({ type: "reset", routeName: Screens.messages });
  };
  navigationEmit({
    type: "reset",
    routeName: Screens.DoNotCloseModal,
    params: { isCurveChangeProcess: true, callBack },
  });
}

/** Notes that the account has passed the update, and tells whether it had before. */
export function getNewUpdateFetchDetails(account: string): boolean {
  const passed = prefs.newUpdateFetchDetailsV4.of(account);
  if (passed.get()) return true;
  passed.set(true);
  return false;
}

/** Sends an account whose keys may still be on the old curve to have them changed; true if so. */
export async function getInAppUpdateStatus(): Promise<boolean> {
  const { forceFecthString } = globalState;
  const hasPassed = getNewUpdateFetchDetails(requireCurrentUser());
  const hasBegun = Boolean(await dbService.getSettingByName(forceFecthString));
  const isDone = getYarvoHelperSettingForUser(prefs.UPDATE_PROCESS_COMPLETED);
  const { userLoggedIn } = globalState;
  writeLogToFile(`INITIALIZING_CURVE_CHANGE_PROCESS: ${hasPassed} : ${hasBegun} : ${userLoggedIn}`);

  const isDue = !userLoggedIn && (hasPassed ? hasBegun && !isDone : !hasBegun);
  if (isDue) navigateToUpdateYarvoPage();
  return isDue;
}
