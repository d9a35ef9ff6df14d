import type { EYarvoBackupNetwork, EYarvoBackupSchedule } from "@/wire/enums";
import type { Settled } from "@/wire/records/answer";

/** 1 or 0 in a record from the database, true or false in one from a screen. */
type Flag = boolean | number;

interface StoredFields {
  userNumber: string;
  udid: string;
  userName: string;
  appVersion: string | number;
  recoveryEmail: string;
  pin: string;
  phoneNumber: string;
  password: string;
  publicKey: string;
  osVersion: string;
  deviceToken: string;
  deviceChannel: string;
  deviceModel: string;
  buildVersion: string;
  badge: number;
  imageUrl: string;
  isLoggedIn: Flag;
  isReadReceiptOn: Flag;
  digitPin: string[];
  privateKey: string;
  isBlocked: Flag;
  registrationDate: string;
  lastUpdate: string;
  isBiometricEnabled: Flag;
  authToken: string;
  isConnected: Flag;
  lastIPAdress: string;
  isScreenSecurityEnabled: Flag;
  isEnabledTwoFactor: Flag;
  isPhoneVerified: Flag;
  countryCode: string;
  country: string;
  isReversePinEnabled: Flag;
  currentStatus: string;
  deviceOS: string;
  x_access_token: string;
  ImageData: string;
  email: string;
  isTwoFactorSource: string;
  allowCalls: string;
  allowVideoCalls: string;
  allowMessages: string;
  isRecoveryEmailAdded: Flag;
  isRecoverySQAdded: Flag;
  isRecoveryPPAdded: Flag;
  is2FAVerified: Flag;
  thumbLocalUrl: string;
  wrongCount: number;
  onScreenCount: number;
  pinDisabled: Flag;
  pinDisabledTime: string;
  isFaceIDEnabled: Flag;
  authTokenRefreshDate: string;
  x_access_tokenRefreshDate: string;
  enableMessageNotification: Flag;
  messageNotificationSound: string;
  enableCallNotifications: Flag;
  callNotificationSound: string;
  messageNotificationAlertType: string;
  enableMkt: Flag;
  qrLink: string;
  qrLinkCreationTime: string;
  isPsdChange: Flag;
  stealthWipeout: Flag;
  isDecoyPinEnabled: Flag;
  decoyPin: string;
  nDeliveryType: string;
  changedPinBy: string;
  changedPinDT: string;
  hideDS: Flag;
  hideQuon: Flag;
  isPassCodeEnabled: Flag;
  callingMedium: string;
  allowGroupsInvitation: string;
  allowVoiceNotes: string;
  unAuthToken: string;
  unAuthTokenRefreshDate: string;
  pinLength: number;
  userLoginID: string;
  hideLastSeen: Flag;
  hideNameInPush: Flag;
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
