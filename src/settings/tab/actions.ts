/** The rows that do more than open a screen. */

import { apiService } from "@/api";
import { alertFailure } from "@/api/tellFailure";
import { alertService } from "@/core/alerts";
import { isConcealing } from "@/core/appLock";
import { corvelService } from "@/core/corvel";
import { tolerate } from "@/core/debugLog";
import { findSupporter } from "@/core/helpers/people";
import { navigationEmit, Screens } from "@/core/navigation";
import { prefs } from "@/core/prefs";
import { translateText } from "@/core/texts";
import { device } from "@/device";
import { openQuickChat } from "@/messaging/control/chats/opening";
import { getFreindFromServerAndUpdateToDB } from "@/messaging/friends/lookup";
import { withMainSpinner } from "@/services/device/spinner";
import { friendProfileFrom } from "@/wire/records/friend";
import { changeSetting } from "../page/changeSetting";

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

/** The operator may have named neither a person nor an address. */
export const canContactSupport = (): boolean =>
  findSupporter() !== undefined || prefs.SUPPORT_EMAIL.get() !== "";

export async function contactSupport(): Promise<void> {
  const supporter = findSupporter();
  if (!supporter) return device.links.writeMail(prefs.SUPPORT_EMAIL.get());
  try {
    const person = await withMainSpinner(() => getFreindFromServerAndUpdateToDB(supporter));
    await openQuickChat(friendProfileFrom(person));
  } catch (error) {
    alertFailure("Opening the support chat", error);
  }
}

/** Says why when it doesn't work. Never rejects. */
export function setDoNotDisturb(isOn: boolean): Promise<boolean> {
  return changeSetting({
    send: () => apiService.udpateDnd(!isOn),
    apply: () => corvelService.set({ enableMessageNotification: !isOn }),
    isQuiet: true,
    refusal: "SOMETHING_WENT_WRONG",
  });
}
