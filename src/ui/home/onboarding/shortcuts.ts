/*
 * Holds the shortcuts offered on the home screen and decides which of them to show. Each brings
 * its own preference for being hidden, may name a condition, and has an action that navigates or
 * hands the work to `homeDeeds`. `shownShortcuts` judges them at the moment it is called, so
 * callers must ask again after a change.
 */
import { isConcealing } from "@/core/appLock";
import { corvelService } from "@/core/corvel";
import { navigationEmit, Screens } from "@/core/navigation";
import { type Pref, prefs } from "@/core/prefs";
import type { TextKey } from "@/core/texts";
import type { IconName } from "@/ui/kit/icons/Icon";
import { EMarketingActions } from "@/wire/enums";
import { openFaq, showAddFriendOptions, showCreateGroup } from "../actions/entries";
import { homeDeeds } from "../homeDeeds";

export interface Shortcut {
  /**
   * Also names the tile in the list, so no two shortcuts may share one.
   */
  text: TextKey;
  icon: IconName;
  /** For every account on the device. */
  hidden: Pref<boolean, true>;
  /** The strip goes with the last of these. */
  isMain?: boolean;
  /**
   * Left out where the shortcut is useful at any time.
   */
  isUseful?(): boolean;
  open(): unknown;
}

/**
 * Travels to the wallpaper screen as a parameter, so it leans on no state of a component.
 */
function chooseTheme(choice: string): void {
  homeDeeds.tell("Choosing a theme", (deeds) => deeds.handleThemCallback(choice));
}

const act = (action: EMarketingActions) =>
  homeDeeds.ask((deeds) => deeds.handleMarketingActions(action));

/**
 * The order here is the order on the screen.
 */
const SHORTCUTS: readonly Shortcut[] = [
  {
    text: "ADD_CONTACT",
    icon: "addContact",
    hidden: prefs.HOME_CONTACT_OPTION_HIDDEN,
    isMain: true,
    open: showAddFriendOptions,
  },
  {
    text: "SELECT_THEME",
    icon: "ChangeTheme",
    hidden: prefs.HOME_THEME_OPTION_HIDDEN,
    isMain: true,
    isUseful: () => !isConcealing(),
    open: () =>
      navigationEmit({
        type: "navigate",
        routeName: Screens.SelectWallpaper,
        params: { callBack: chooseTheme, fromThemePopupScreen: true },
      }),
  },
  {
    text: "LOGIN_ID",
    icon: "LoginID",
    hidden: prefs.LOGIN_ID_OPTION_HIDDEN,
    // Goes once the account has a login ID, even if nobody has hidden it.
    isUseful: () => !isConcealing() && !corvelService.get().userLoginID,
    open: () => act(EMarketingActions.SET_ACCESSID),
  },
  {
    text: "PRIVACY_SETTINGS",
    icon: "WhoCanContactYou",
    hidden: prefs.HOME_PIVACY_OPTION_HIDDEN,
    open: () => act(EMarketingActions.WHO_CAN_CONTACT_YOU),
  },
  { text: "F_A_Q", icon: "FAQ", hidden: prefs.HOME_FAQ_OPTION_HIDDEN, open: openFaq },
  {
    text: "CHOOSE_AVATAR",
    icon: "ProfilePlace",
    hidden: prefs.HOME_AVATAR_OPTION_HIDDEN,
    isMain: true,
    open: () => act(EMarketingActions.AVATAR),
  },
  {
    text: "SETUP_PASS",
    icon: "ChangePassword",
    hidden: prefs.HOME_PASSWORD_OPTION_HIDDEN,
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
    hidden: prefs.HOME_GROUP_OPTION_HIDDEN,
    isMain: true,
    open: showCreateGroup,
  },
];

export function shownShortcuts(): Shortcut[] {
  // `??` fills in only for a missing `isUseful`. With `||` a plain `false` would turn into `true`
  // and the condition would never hide anything.
  const shown = SHORTCUTS.filter(({ hidden, isUseful }) => !hidden.get() && (isUseful?.() ?? true));
  // With contact, theme, avatar and group hidden, the FAQ may still pass the filter, but the
  // result is empty. While concealing, the theme doesn't count, so if it is the last main one the
  // strip goes for that time.
  return shown.some(({ isMain }) => isMain) ? shown : [];
}
