/** What is due each time the chat list comes to the front. */

import { endAccountSwitch } from "@/account/switch/endAccountSwitch";
import { currentUserNumber } from "@/core/account";
import { isConcealing } from "@/core/appLock";
import { inBackground } from "@/core/debugLog";
import { globalState } from "@/core/globalState";
import { askModal } from "@/core/modals";
import { navigationEmit, Screens } from "@/core/navigation";
import { type PerAccount, type Pref, prefs } from "@/core/prefs";
import { sayNews } from "@/core/store";
import { translateText } from "@/core/texts";
import { EMarketingActions } from "@/core/theme/marketingActions";
import { greetHeir } from "@/groups/record/heirs";
import { handleMarketingActions } from "@/services/menus/marketingActions";
import { postponeSelfDestruct } from "@/services/retention/selfDestruct";
import { getCurrentAppVersion, setCurrentAppVersion } from "@/services/server/versions";
import { formatNumber } from "@/wire/numbers";
import { loadPinnedChats } from "../actions/marks";

/** True once for each time the flag was raised. */
function takeFlag(declared: PerAccount<Pref<boolean, true>>): boolean {
  const flag = declared.of(currentUserNumber());
  if (!flag.get()) return false;
  flag.remove();
  return true;
}

function showVersionTour(): void {
  if (getCurrentAppVersion("CURRENT_APP_VERSION") < getCurrentAppVersion("WHATS_NEW_VERSION")) {
    inBackground("Showing what is new", handleMarketingActions(EMarketingActions.WHATS_NEW));
  }
  setCurrentAppVersion();
}

function tellOfSelfDestruct(): void {
  if (!takeFlag(prefs.SELF_DESTRUCTION_EXECUTED)) return;
  const quon = formatNumber(currentUserNumber());
  sayNews(translateText("SELF_DESTRUCT_SUCCESS_ALERT", quon), { hideIcon: true });
}

async function tellOfLostDecoyPin(): Promise<void> {
  if (!takeFlag(prefs.DECOY_PIN_DISABLED_POPUP)) return;
  const wantsDecoyPin = await askModal("DecoyPinDisableModal", "closeCallback", {});
  if (wantsDecoyPin) navigationEmit({ type: "navigate", routeName: Screens.DecoyPin });
}

export function onHomeFocus(): void {
  globalState.currentChat = "";
  endAccountSwitch();
  postponeSelfDestruct();
  showVersionTour();
  // These notices would give away that there is more; they wait for an ordinary start.
  if (isConcealing()) return;
  tellOfSelfDestruct();
  void tellOfLostDecoyPin();
  greetHeir();
  inBackground("Reading the pinned chats", loadPinnedChats());
}
