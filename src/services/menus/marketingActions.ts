/*
 * Turns the action named by a message's button into a screen, a modal or a function call. The name
 * arrives as an unknown value, is checked against the known actions, and then picks its entry in
 * one table. Most entries only emit a navigation event; two of them also hand the screen a
 * callback to call later.
 */
import { currentUserNumber } from "@/core/account";
import { askModal } from "@/core/modals";
import { navigationEmit, Screens } from "@/core/navigation";
import { prefs } from "@/core/prefs";
import { getAccurateTime } from "@/core/time/clock";
import { isMemberOf } from "@/wire/enumeration";
import { EMarketingActions } from "@/wire/enums";
import { navigateToOfflineLockedConversations } from "../chat/offlineLocked";
import { handleThemCallback } from "../session/restart";

const type = "navigate";

/** Whoever has just seen the login ID's screen needs no reminder of it for a while. */
export function handleAccessIDCallback(): void {
  // Stored under the account that is current when the callback runs, so other accounts keep their
  // own reminder time.
  prefs.ACCESS_ID_REMINDER_TIME.of(currentUserNumber()).set(getAccurateTime());
}

async function showWhatsNew(): Promise<void> {
  const choice = await askModal("WhatsNewModal", "callBack", {});
  // Any answer but "explore" leaves the person where they were.
  if (choice === "explore") navigationEmit({ type, routeName: Screens.newFeatures });
}

/**
 * The Record type makes a new action fail to compile until it has an entry here. Entries may
 * return a promise or nothing, as the caller awaits either.
 */
const ACTIONS: Record<EMarketingActions, () => unknown> = {
  INVITE_FRIENDS: () => askModal("AddFriendOptions", "callBack", {}),
  WHATS_NEW: showWhatsNew,
  OFFLINE_LOCK: navigateToOfflineLockedConversations,
  QUICK_GUIDE: () => navigationEmit({ type, routeName: Screens.quickGuide }),
  DECOY_PIN: () => navigationEmit({ type, routeName: Screens.DecoyPin }),
  REMOTE_WIPEOUT: () => navigationEmit({ type, routeName: Screens.StealthWipeout }),
  SETTINGS: () => navigationEmit({ type, routeName: Screens.settings }),
  // Keys and screens don't share names: this one leads to reversePin, so a screen can't be derived
  // from its action.
  TOTAL_WIPEOUT: () => navigationEmit({ type, routeName: Screens.reversePin }),
  WHO_CAN_CONTACT_YOU: () => navigationEmit({ type, routeName: Screens.allowCallsModal }),
  SWITCH_PIN: () => navigationEmit({ type, routeName: Screens.changePinParentNavigator }),
  PURGE_MESSAGES: () => navigationEmit({ type, routeName: Screens.PurgeSettings }),
  SELF_DESTRUCT: () => navigationEmit({ type, routeName: Screens.SelfDestructScreen }),
  AVATAR: () =>
    navigationEmit({ type, routeName: Screens.editProfile, params: { showAvatarModal: true } }),
  SET_THEME: () =>
    navigationEmit({
      type,
      routeName: Screens.SelectWallpaper,
      params: { callBack: handleThemCallback },
    }),
  SET_ACCESSID: () =>
    navigationEmit({
      type,
      routeName: Screens.RecoverLoginIDScreen,
      params: { isFromHome: true, callback: handleAccessIDCallback },
    }),
};

/** Does what the button under an official message says. An unknown action does nothing. */
export async function handleMarketingActions(action: unknown): Promise<void> {
  // Without this check an unknown name would find no entry, and calling undefined would throw.
  if (isMemberOf(EMarketingActions, action)) await ACTIONS[action]();
}
