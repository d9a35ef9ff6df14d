import { isConcealing } from "@/core/appLock";
import { corvelService } from "@/core/corvel";
import { navigationEmit, Screens } from "@/core/navigation";
import { prefService } from "@/core/prefs";
import type { TextKey } from "@/core/texts";
import { EMarketingActions } from "@/core/theme/marketingActions";
import { handleMarketingActions } from "@/services/menus/marketingActions";
import type { IconName } from "@/ui/kit/icons/Icon";
import { openFaq, showAddFriendOptions, showCreateGroup } from "../actions/entries";

export interface Shortcut {
  text: TextKey;
  icon: IconName;
  /** The preference that hides it, for every account on the device. */
  hideKey: string;
  /** The strip goes with the last of these. */
  isMain?: boolean;
  isUseful?(): boolean;
  open(): unknown;
}

const SHORTCUTS: readonly Shortcut[] = [
  {
    text: "ADD_CONTACT",
    icon: "addContact",
    hideKey: "HOME_CONTACT_OPTION_HIDDEN",
    isMain: true,
    open: showAddFriendOptions,
  },
  {
    text: "SELECT_THEME",
    icon: "ChangeTheme",
    hideKey: "HOME_THEME_OPTION_HIDDEN",
    isMain: true,
    open: () => handleMarketingActions(EMarketingActions.SET_THEME),
  },
  {
    text: "LOGIN_ID",
    icon: "LoginID",
    hideKey: "LOGIN_ID_OPTION_HIDDEN",
    isUseful: () => !isConcealing() && !corvelService.get().userLoginID,
    open: () => handleMarketingActions(EMarketingActions.SET_ACCESSID),
  },
  {
    text: "PRIVACY_SETTINGS",
    icon: "WhoCanContactYou",
    hideKey: "HOME_PIVACY_OPTION_HIDDEN",
    open: () => handleMarketingActions(EMarketingActions.WHO_CAN_CONTACT_YOU),
  },
  { text: "F_A_Q", icon: "FAQ", hideKey: "HOME_FAQ_OPTION_HIDDEN", open: openFaq },
  {
    text: "CHOOSE_AVATAR",
    icon: "ProfilePlace",
    hideKey: "HOME_AVATAR_OPTION_HIDDEN",
    isMain: true,
    open: () => handleMarketingActions(EMarketingActions.AVATAR),
  },
  {
    text: "SETUP_PASS",
    icon: "ChangePassword",
    hideKey: "HOME_PASSWORD_OPTION_HIDDEN",
    open: () =>
      navigationEmit({
        type: "navigate",
        routeName: Screens.changePassword,
        params: { showForgotOption: true },
      }),
  },
  {
    text: "NEW_GROUP",
    icon: "AddGroup",
    hideKey: "HOME_GROUP_OPTION_HIDDEN",
    isMain: true,
    open: showCreateGroup,
  },
];

export function shownShortcuts(): Shortcut[] {
  const shown = SHORTCUTS.filter(
    ({ hideKey, isUseful }) => !prefService.getSetting(hideKey) && (isUseful?.() ?? true),
  );
  return shown.some(({ isMain }) => isMain) ? shown : [];
}
