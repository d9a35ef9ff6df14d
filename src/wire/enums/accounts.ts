import { enumeration, type ValueOf } from "../enumeration";

/** Who may write to or call an account, and why a check of that failed. */
export const ECALLSTATES = enumeration(
  "ALLOW_EVERYONE",
  "ALLOW_CONTACT_REQ",
  "FRIENDS",
  "DISABLED",
  "GENERALERROR",
  "USER_NOT_FOUND",
);
export type ECALLSTATES = ValueOf<typeof ECALLSTATES>;

export const PINLENGTH = enumeration("FOUR", "SIX");
export type PINLENGTH = ValueOf<typeof PINLENGTH>;

export const EUPDATEUSERINFO = enumeration(
  "PROFILE_IMAGE",
  "PuBLIC_KEY",
  "changeBlockStatus",
  "FRIEND_UPDATED",
  "ACCOUNT_DELETED",
);
export type EUPDATEUSERINFO = ValueOf<typeof EUPDATEUSERINFO>;

export const EUserActionEventType = enumeration("ACCOUNT_DELETED");
export type EUserActionEventType = ValueOf<typeof EUserActionEventType>;

export const EFriendActionEventType = enumeration(
  "added",
  "removed",
  "editName",
  "block",
  "unblock",
);
export type EFriendActionEventType = ValueOf<typeof EFriendActionEventType>;

export const EYarvoBackupNetwork = { wifi: "WIFI", wifiCellular: "WIFI_CELLULAR" } as const;
export type EYarvoBackupNetwork = ValueOf<typeof EYarvoBackupNetwork>;

export const EYarvoBackupSchedule = { daily: 1, weekly: 2, monthly: 3 } as const;
export type EYarvoBackupSchedule = ValueOf<typeof EYarvoBackupSchedule>;

/** For whom the server has switched a feature on. */
export const ESpecialAccessTypes = {
  GLOBAL: "global",
  OFF: "off",
  RESTRICTED: "restricted",
} as const;
export type ESpecialAccessTypes = ValueOf<typeof ESpecialAccessTypes>;

/** What a phone reports to the server's log. */
export const EClienLogTypes = enumeration(
  "MESSAGE_ENCRYPTION",
  "MESSAGE_DECRYPTION",
  "SOCKET_CONNECTION",
);
export type EClienLogTypes = ValueOf<typeof EClienLogTypes>;

/** Which friends an account's screenshot protection covers. */
export const ESSBlockMode = enumeration(
  "OFF",
  "BLOCK_EVERYONE",
  "EVERYONE_EXCLUDE",
  "SPECIFIC_CONTACT",
);
export type ESSBlockMode = ValueOf<typeof ESSBlockMode>;
