import type { EYarvoBackupNetwork, EYarvoBackupSchedule } from "@/wire/enums";
import type { Settled } from "@/wire/records/answer";
import type { FOLLOWED, ValuesOf } from "@/wire/settingViews";

/** 1 or 0 in a record from the database, true or false in one from a screen. */
type Flag = boolean | number;

/** The server's settings have theirs by their declaration in `wire/settings.ts`. */
type Followed = ValuesOf<
  typeof FOLLOWED,
  { flag: Flag; text: string; count: number; permission: string }
>;

/** Each has a column in the table `user`. */
export interface StoredFields extends Followed {
  userNumber: string;
  udid: string;
  appVersion: string | number;
  recoveryEmail: string;
  pin: string;
  password: string;
  publicKey: string;
  osVersion: string;
  deviceToken: string;
  deviceChannel: string;
  deviceModel: string;
  buildVersion: string;
  badge: number;
  isLoggedIn: Flag;
  isReadReceiptOn: Flag;
  digitPin: string[];
  privateKey: string;
  isBlocked: Flag;
  registrationDate: string;
  lastUpdate: string;
  isBiometricEnabled: Flag;
  authToken: string;
  lastIPAdress: string;
  isPhoneVerified: Flag;
  currentStatus: string;
  deviceOS: string;
  x_access_token: string;
  ImageData: string;
  email: string;
  thumbLocalUrl: string;
  wrongCount: number;
  onScreenCount: number;
  /** When the reverse PIN was typed in an earlier run, if that was ended before it was judged. */
  reverseTypedAt: number;
  /** What this phone has heard of a PIN that was chosen on another device, as JSON: see `core/changedPin.ts`. */
  newerPin: string;
  pinDisabled: Flag;
  pinDisabledTime: string;
  isFaceIDEnabled: Flag;
  authTokenRefreshDate: string;
  x_access_tokenRefreshDate: string;
  messageNotificationSound: string;
  qrLink: string;
  qrLinkCreationTime: string;
  changedPinBy: string;
  changedPinDT: string;
  callingMedium: string;
  unAuthToken: string;
  unAuthTokenRefreshDate: string;
  pinLength: number;
  syncFriends: Flag;
  yb_isEnabled: Flag;
  yb_isEnabledDate: string;
  yb_includeMedia: Flag;
  yb_network: EYarvoBackupNetwork;
  yb_lastCreated: string;
  yb_dateAdded: string;
  yb_lastModified: string;
  yb_schedule: EYarvoBackupSchedule;
  yb_hasRecovery: Flag;
  yb_vemmoEnabled: Flag;
}

/** Held for the run only: the user table has no column for them. */
interface PassingFields {
  yb_deviceName: string;
  yb_deviceUdid: string;
}

type Fields = StoredFields & PassingFields;

/**
 * The signed-in account's own record. It is empty while nobody is signed in. What the server answers
 * gets into it through `newsIn` alone.
 */
export type Corvel = { [Name in keyof Fields]?: Settled<Fields[Name]> | null };

/** The server's settings, under the names of this record. */
export type Answers = { readonly [Name in keyof Corvel]?: unknown };
