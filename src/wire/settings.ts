/**
 * The account's settings that the server keeps, each declared once. From its row come:
 * - what the server stores (`server/store/profile.ts`), takes in `PUT users`, and answers;
 * - the field in the phone's own record (`core/corvel`), and its column in the table `user`;
 * - that the account's other devices hear of a change, and take it over.
 */
import { ECALLSTATES, PINLENGTH } from "./enums";

// The kind of value, and what an account has that never chose.
const flag = (initial: boolean) => ({ kind: "flag", initial }) as const;
const text = (initial: string) => ({ kind: "text", initial }) as const;
const count = (initial: number) => ({ kind: "count", initial }) as const;
const permission = (initial: ECALLSTATES) => ({ kind: "permission", initial }) as const;
const pinLength = (initial: PINLENGTH) => ({ kind: "pinLength", initial }) as const;

type Value = ReturnType<
  typeof flag | typeof text | typeof count | typeof permission | typeof pinLength
>;

/** What is special about a setting. Most need none of this. */
export interface Marks {
  /** Its name in the phone's record, where that is another. */
  onPhone?: string;
  /** Its name in `PUT users`, where that is another. */
  sentAs?: string;
  /** `PUT users` doesn't take it. It has a route of its own, which may ask for a proof. */
  ownRoute?: true;
  /**
   * Each device has its own, so none follows, and the phone keeps it where it likes. The server knows that of the device that
   * has told it last.
   */
  ofDevice?: true;
  /**
   * Devices follow by code of its own, since the phone keeps it elsewhere or in another form: see
   * `adoptRetentionRules`, `pinLengthOf` and `pinChangeOf`.
   */
  keptApart?: true;
  /** Only an app from the site follows. */
  sideloadedOnly?: true;
  /**
   * It holds on the phone before the server knows of it (`services/security/protections.ts`). The server notes
   * when it was set, since a phone that was away may bring a choice that is older than the last one.
   */
  protection?: true;
  /**
   * It erases chats on the owner's phone, takes one of its locks away, or keeps from him what friends write. The server
   * changes it only for the account's password, which the app sends by itself, since a token may be stolen.
   */
  needsPassword?: true;
  /**
   * Switched off, it would open the account for less. So somebody who holds the open phone needs the PIN for that,
   * typed anew.
   */
  guardsWayIn?: true;
}

export const SETTINGS = {
  userName: text(""),

  allowCalls: permission(ECALLSTATES.FRIENDS),
  allowVideoCalls: permission(ECALLSTATES.FRIENDS),
  allowMessages: { ...permission(ECALLSTATES.ALLOW_EVERYONE), needsPassword: true },
  allowGroupsInvitation: {
    ...permission(ECALLSTATES.ALLOW_EVERYONE),
    sentAs: "allowGroupsInvite",
  },
  allowVoiceNotes: { ...permission(ECALLSTATES.ALLOW_EVERYONE), needsPassword: true },
  // Despite their names, these two are on while the delivery status and the number are shown.
  hideDS: flag(true),
  hideQuon: flag(true),
  hideLastSeen: flag(false),
  hideNameInPush: { ...flag(true), ownRoute: true },

  enableMessageNotification: flag(true),
  enableCallNotification: {
    ...flag(true),
    onPhone: "enableCallNotifications",
    sentAs: "enableCallNotifications",
  },
  messageNotificationAlertType: text("banner"),
  callNotificationSound: text("_BUNDLE_"),
  nDeliveryType: { ...text("instant"), sideloadedOnly: true },
  enableMkt: { ...flag(true), ownRoute: true },

  /** The account has a password of its own. */
  isPsdChange: { ...flag(false), ownRoute: true },
  askPassKey: {
    ...flag(false),
    onPhone: "isPassCodeEnabled",
    needsPassword: true,
    guardsWayIn: true,
  },
  isReversePinEnabled: { ...flag(false), ownRoute: true, protection: true, needsPassword: true },
  stealthWipeout: { ...flag(false), protection: true, needsPassword: true },
  isEnticeKey: {
    ...flag(false),
    onPhone: "isDecoyPinEnabled",
    sentAs: "IsEnticeKey",
    needsPassword: true,
  },
  /** The one digest kept as it came: a new device needs it to recognise the decoy PIN. */
  enticeKey: { ...text(""), onPhone: "decoyPin", ownRoute: true },
  pinStatus: { ...pinLength(PINLENGTH.FOUR), ownRoute: true, keptApart: true },
  changedPinDT: { ...text(""), ownRoute: true, keptApart: true },
  changedPinBy: { ...text(""), ownRoute: true, keptApart: true },

  isPurge: { ...flag(false), keptApart: true, needsPassword: true },
  purge: { ...text(""), keptApart: true, needsPassword: true },
  isSelfDestruct: { ...flag(false), keptApart: true, needsPassword: true },
  selfDestruct: { ...text(""), keptApart: true, needsPassword: true },

  language: { ...text("en"), ofDevice: true },
  appVersion: { ...text(""), ofDevice: true },
  deviceModel: { ...text(""), ofDevice: true },
  callingMedium: { ...text("new"), ofDevice: true },
  badge: { ...count(0), ofDevice: true },
  messageNotificationSound: { ...text(""), ofDevice: true },
} as const satisfies Record<string, Value & Marks>;

/** What the server finds out about the account, and answers with its settings. Devices follow alike. */
export const FINDINGS = {
  userloginId: { kind: "text", onPhone: "userLoginID" },
  imageUrl: { kind: "text" },
  isConnected: { kind: "flag" },
  phoneNumber: { kind: "text" },
  country: { kind: "text" },
  countryCode: { kind: "text" },
  isScreenSecurityEnabled: { kind: "flag" },
  isRecoveryEmail: { kind: "flag", onPhone: "isRecoveryEmailAdded" },
  isRecoveryPhrase: { kind: "flag", onPhone: "isRecoveryPPAdded" },
  isRecoveryQuestion: { kind: "flag", onPhone: "isRecoverySQAdded" },
  isTwoFactor: { kind: "flag", onPhone: "isEnabledTwoFactor" },
  isTwoFactorSource: { kind: "text" },
  /** The device that asks owes no mailed code. */
  hasPassedSecondStep: { kind: "flag", onPhone: "is2FAVerified" },
  /** There, a PIN that was chosen by a proof waits for the code. Until then the former one holds as well. */
  isPinUnconfirmed: { kind: "flag" },
} as const satisfies Record<string, { kind: "flag" | "text"; onPhone?: string }>;
