/** What is due each time the chat list comes to the front. */

import { endAccountSwitch } from "@/account/switch/endAccountSwitch";
import { currentUserNumber } from "@/core/account";
import { isConcealing, onceUncovered, whenChatsMayShow } from "@/core/appLock";
import { watchAccount } from "@/core/async/lateReplies";
import { inBackground } from "@/core/debugLog";
import { askModal } from "@/core/modals";
import { navigationEmit, Screens } from "@/core/navigation";
import { prefs } from "@/core/prefs";
import { whenStartedUp } from "@/core/state/startedUp";
import { sayUntilClosed } from "@/core/store";
import { translateText } from "@/core/texts";
import { greetHeir } from "@/groups/record/heirs";
import { handleMarketingActions } from "@/services/menus/marketingActions";
import { getCurrentAppVersion, setCurrentAppVersion } from "@/services/server/versions";
import { EMarketingActions } from "@/wire/enums";
import { formatNumber } from "@/wire/numbers";
import { loadPinnedChats } from "../actions/marks";

function showVersionTour(): void {
  if (getCurrentAppVersion("CURRENT_APP_VERSION") < getCurrentAppVersion("WHATS_NEW_VERSION")) {
    inBackground("Showing what is new", handleMarketingActions(EMarketingActions.WHATS_NEW));
  }
  setCurrentAppVersion();
}

function tellOfSelfDestruct(): void {
  const account = currentUserNumber();
  const executed = prefs.SELF_DESTRUCTION_EXECUTED.of(account);
  if (!executed.get()) return;
  const text = translateText("SELF_DESTRUCT_SUCCESS_ALERT", formatNumber(account));
  sayUntilClosed(text, () => executed.remove());
}

async function tellOfLostDecoyPin(): Promise<void> {
  const isSameAccount = watchAccount();
  const isLost = prefs.DECOY_PIN_DISABLED_POPUP.of(currentUserNumber());
  if (!isLost.get()) return;
  // The password may still be asked for, and whoever leaves the app there closes what lies under it.
  await whenChatsMayShow();
  if (!isLost.get() || !isSameAccount()) return;
  isLost.remove();
  const wantsDecoyPin = await askModal("DecoyPinDisableModal", "closeCallback", {});
  if (wantsDecoyPin) navigationEmit({ type: "navigate", routeName: Screens.DecoyPin });
}

function tellNews(): void {
  // The start first tells friends of a new version, which this notes as known.
  inBackground("Showing what is new", whenStartedUp().then(showVersionTour));
  // These notices would give away that there is more; they wait for an ordinary start.
  if (isConcealing()) return;
  tellOfSelfDestruct();
  void tellOfLostDecoyPin();
  greetHeir();
  inBackground("Reading the pinned chats", loadPinnedChats());
}

/** The result calls off what waits for a lock to go. */
export function onHomeFocus(): () => void {
  endAccountSwitch();
  return onceUncovered(tellNews);
}
