/*
 * Gives each marketing action the label and icon of its button. The labels are translated once, as
 * the module loads, so their texts must be there before the first import; a text that isn't is
 * reported, and its key stays as the label.
 */
import avatarHome from "@/assets/avatars/AVATAR-10.png?no-inline";
import type { EMarketingActions } from "@/wire/enums";
import { type TextKey, translateText } from "../texts";

/**
 * The `const` type parameter keeps the icon's name as a literal type, "plus" instead of `string`,
 * so that code drawing it can be checked against the names in use.
 */
function withIcon<const Name extends string>(label: TextKey, actionIcon: Name) {
  return { actionName: translateText(label), actionIcon, actionIconTag: "Icon" } as const;
}

/** The button of each action: its label, and an icon's name ("" for none) or a picture's address. */
export const marketingActions = {
  INVITE_FRIENDS: withIcon("INVITE_FRIENDS_NOW", "plus"),
  WHATS_NEW: withIcon("WHATS_NEW", ""),
  DECOY_PIN: withIcon("DECOY_PIN", "DecoyPINNew"),
  SETTINGS: withIcon("SETTINGS", "Settings"),
  TOTAL_WIPEOUT: withIcon("REVERSE_PIN_SECURITY", "TotalWipeout"),
  REMOTE_WIPEOUT: withIcon("STEALTH_WIPEOUT", "StealthWipeout"),
  OFFLINE_LOCK: withIcon("OFFLINE_LOCKED_QUONS", "OfflineLock"),
  WHO_CAN_CONTACT_YOU: withIcon("MANAGE_ACCESS", "WhoCanContactYou"),
  QUICK_GUIDE: withIcon("QUICK_GUIDE", "Guide"),
  SET_THEME: withIcon("CHANGE_THEMES", "ChangeTheme"),
  AVATAR: {
    actionName: translateText("ADD_PROFILE_AVATAR"),
    actionIcon: avatarHome,
    actionIconTag: "Image",
  },
  SET_ACCESSID: withIcon("RECOVER_USING_LOGINID_SETTINGSHEADING", "LoginID"),
  SWITCH_PIN: withIcon("CHANGE_PIN", "ChangePIN"),
  PURGE_MESSAGES: withIcon("PURGE_MESSAGE", "Purge"),
  SELF_DESTRUCT: withIcon("SELF_DESTRUCT", "SelfDestruct"),
} as const satisfies Record<EMarketingActions, unknown>;
