/** The rows that do more than open a screen. */

import { apiService } from "@/api";
import { failWhileConcealing } from "@/api/requests/userForms";
import { alertFailure } from "@/api/tellFailure";
import { alertService } from "@/core/alerts";
import { isConcealing } from "@/core/appLock";
import { watchAccount } from "@/core/async/lateReplies";
import { corvelService } from "@/core/corvel";
import { logFailure, tolerate } from "@/core/debugLog";
import { globalState } from "@/core/globalState";
import { navigationEmit, Screens } from "@/core/navigation";
import { translateText } from "@/core/texts";
import { openQuickChat } from "@/messaging/chats/opening";
import { getFreindFromServerAndUpdateToDB } from "@/messaging/friends/lookup";
import { withMainSpinner } from "@/services/device/spinner";
import { followIfUndecided } from "@/services/session/serverCopy";
import { friendProfileFrom } from "@/wire/records/friend";
import { tellNotSaved } from "../page/changeSetting";

/** Rejects, or resolves with a refusal, where the server doesn't say. */
export const askForBlocked = () => apiService.getBlockedUser({ pagenumber: 1, pagesize: 100 });

export async function openBlockedList(): Promise<void> {
  const routeName = Screens.blockedPersons;
  if (isConcealing()) return navigationEmit({ type: "navigate", routeName });
  const reply = await tolerate("Listing the blocked", withMainSpinner(askForBlocked));
  // The decoy PIN may have been entered while the answer was on its way.
  if (isConcealing()) return;
  if (reply?.status !== "ok") return alertService.show(translateText("NO_DETAILS_FOUND"));
  navigationEmit({ type: "navigate", routeName, params: { blockedContacts: reply.data } });
}

export async function contactSupport(): Promise<void> {
  const number = globalState.currentRegion.toLowerCase() === "cn" ? "888000000" : "123456789";
  try {
    const support = await withMainSpinner(() => getFreindFromServerAndUpdateToDB(number));
    await openQuickChat(friendProfileFrom(support));
  } catch (error) {
    alertFailure("Opening the support chat", error);
  }
}

/** Says why when it doesn't work. Never rejects. */
export async function setDoNotDisturb(isOn: boolean): Promise<void> {
  const isSameAccount = watchAccount();
  try {
    failWhileConcealing();
    const { status } = await apiService.udpateDnd(!isOn);
    if (!isSameAccount()) return;
    if (status !== "ok") return alertService.show(translateText("SOMETHING_WENT_WRONG"));
    await corvelService.set({ enableMessageNotification: !isOn });
  } catch (error) {
    logFailure("Setting do not disturb", error);
    if (!isSameAccount()) return;
    tellNotSaved(error);
    followIfUndecided(error);
  }
}
