import { assured, chosen, ofDevice, ofDeviceByName, ofSignedIn, plain } from "./declare";
import { decimal, flag, integer, list, mark, record, recordOrNull, text } from "./shapes";

/** What stays when an account is removed. */
export const devicePrefs = {
  // The installation
  first_install: ofDevice("first_install", plain(text())),
  localRegion: ofDevice("localRegion", plain(text())),
  defaultLanguage: ofDevice("defaultLanguage", chosen(text())),
  timeOffsetInMiliSeconds: ofDevice("timeOffsetInMiliSeconds", plain(integer())),
  lastServerTime: ofDevice("lastServerTime", plain(integer())),
  /** When this clock ran behind, while what it stamped then has yet to be mended. */
  CLOCK_LAGS: ofDevice("CLOCK_LAGS", plain(list)),
  CURRENT_APP_VERSION: ofDevice("CURRENT_APP_VERSION", plain(integer())),
  WHATS_NEW_VERSION: ofDevice("WHATS_NEW_VERSION", plain(integer())),
  BUNDLE_RESTARTED: ofDevice("BUNDLE_RESTARTED", plain(mark())),
  firstTimeAppOpened: ofDevice("firstTimeAppOpened", plain(mark())),
  /** The link by which somebody came who isn't signed in yet. It is kept until the server has answered. */
  unfollowedInvitation: ofDevice("unfollowedInvitation", plain(text())),
  lastingStorageRefused: ofDevice("lastingStorageRefused", plain(flag())),
  LAST_DB_BACKUP_TIME: ofDevice("LAST_DB_BACKUP_TIME", plain(decimal())),
  /** When a copy of the database last failed for lack of room, unless one has been made since. */
  DB_BACKUP_FAILED_TIME: ofDevice("DB_BACKUP_FAILED_TIME", plain(decimal())),
  DB_BACKUP_SLOT: ofDevice("DB_BACKUP_SLOT", plain(integer(-1))),
  /** A copy has taken the place of a lost database, and nobody has been told yet. */
  DB_REPLACED: ofDevice("DB_REPLACED", plain(flag())),
  /** How often the database has kept what these settings had no room for: see `db/engine/kept.ts`. */
  KEPT_COUNT: ofDevice("KEPT_COUNT", plain(integer())),
  STARTUP_LOG_FILENAME: ofDevice("STARTUP_LOG_FILENAME", plain(text())),

  // Signing in
  currentUser: ofDevice("currentUser", plain(text())),
  /** Where a page that was loaded anew for another account goes on: see `services/session/freshPage.ts`. */
  BEGINNING: ofDevice("BEGINNING", plain(record)),
  /** The account that has made way for another: see `services/session/formerAccount.ts`. */
  MADE_WAY: ofDevice("MADE_WAY", plain(text())),
  /** The sign-out before leads on to the accounts that are here, also where the page is loaded anew. */
  OFFERS_ACCOUNTS: ofDevice("OFFERS_ACCOUNTS", plain(flag())),
  UNAUTH_TOKEN: ofDevice("UNAUTH_TOKEN", plain(text())),
  UNAUTH_TOKEN_REFRESH_DATE: ofDevice("UNAUTH_TOKEN_REFRESH_DATE", plain(text())),
  /** Where the tokens lay before they moved to the credential store. */
  authToken: ofDevice("authToken", plain(text())),
  x_access_token: ofDevice("x_access_token", plain(text())),
  SHIFT_PREF_TOKEN_V1: ofDevice("SHIFT_PREF_TOKEN_V1", plain(mark())),
  app_configurations: ofDevice("app_configurations", plain(text())),
  isFromRegistration: ofDevice("isFromRegistration", plain(flag())),
  REQUIRE_FRIENDS: ofDevice("REQUIRE_FRIENDS", plain(flag())),
  accountRecoveryCount: ofDevice("accountRecoveryCount", plain(integer())),
  FRIENDS_KEPT_WITHOUT_PICTURES: ofDevice("FRIENDS_KEPT_WITHOUT_PICTURES", plain(mark())),
  CHATS_KEPT_SHORT: ofDevice("CHATS_KEPT_SHORT", plain(mark())),
  REMEMBERED_ACCOUNTS_MOVED_TO_PREFERENCES: ofDevice(
    "REMEMBERED_ACCOUNTS_MOVED_TO_PREFERENCES",
    plain(mark()),
  ),

  // Locks
  /** How the lock looked last, for the page that stands in for it: see `core/earlyPad.ts`. */
  EARLY_PAD: ofDevice("EARLY_PAD", plain(record)),
  /** A decoy or reverse PIN has shown one account as the phone's only one: see `core/knownAccounts.ts`. */
  ACCOUNTS_HIDDEN: ofDevice("ACCOUNTS_HIDDEN", assured(mark())),
  isPinVerified: ofDevice("isPinVerified", plain(flag())),
  isPinVerificationNeeded: ofDevice("isPinVerificationNeeded", plain(flag())),
  isDecoyModeEnabled: ofDevice("isDecoyModeEnabled", plain(flag())),
  hideInActiveView: ofDevice("hideInActiveView", plain(flag())),
  /** Whether "Don't ask again" is ticked at the lock, for an account without a `DONT_ASK_PIN` of its own. */
  isPinDisabledByMe: ofDevice("isPinDisabledByMe", plain(flag(true))),
  /** Hours, for an account without `DONT_ASK_HOURS` of its own. */
  disablePinDuration: ofDevice("disablePinDuration", plain(integer(12))),
  isBiometricEnabledForUnlock: ofDevice("isBiometricEnabledForUnlock", plain(flag())),
  isBiometricEnabledForLogin: ofDevice("isBiometricEnabledForLogin", plain(flag())),
  supportedBiometric: ofDevice("supportedBiometric", plain(text())),

  // Looks
  colorScheme: ofDevice("colorScheme", chosen(text())),
  appFontSize: ofDevice("appFontSize", plain(decimal())),
  globalChatColorsDark: ofDevice("globalChatColorsDark", plain(text())),
  globalChatColorsLight: ofDevice("globalChatColorsLight", plain(text())),
  FRIEND_COLOR: ofDevice("FRIEND_COLOR", plain(integer())),
  RESET_COLORS_V25: ofDevice("RESET_COLORS_V25", plain(flag())),

  // What has been shown, or put away
  WHAT_NEW_22_MODAL: ofDevice("WHAT_NEW_22_MODAL", plain(mark())),
  MAINTENENCE_ARRIVAL_SHOWED_ONCE: ofDevice("MAINTENENCE_ARRIVAL_SHOWED_ONCE", plain(mark())),
  MAINTENENCE_ARRIVAL_SHOWED_TWICE: ofDevice("MAINTENENCE_ARRIVAL_SHOWED_TWICE", plain(mark())),
  HOME_CONTACT_OPTION_HIDDEN: ofDevice("HOME_CONTACT_OPTION_HIDDEN", plain(mark())),
  HOME_THEME_OPTION_HIDDEN: ofDevice("HOME_THEME_OPTION_HIDDEN", plain(mark())),
  LOGIN_ID_OPTION_HIDDEN: ofDevice("LOGIN_ID_OPTION_HIDDEN", plain(mark())),
  HOME_PIVACY_OPTION_HIDDEN: ofDevice("HOME_PIVACY_OPTION_HIDDEN", plain(mark())),
  HOME_FAQ_OPTION_HIDDEN: ofDevice("HOME_FAQ_OPTION_HIDDEN", plain(mark())),
  HOME_AVATAR_OPTION_HIDDEN: ofDevice("HOME_AVATAR_OPTION_HIDDEN", plain(mark())),
  HOME_PASSWORD_OPTION_HIDDEN: ofDevice("HOME_PASSWORD_OPTION_HIDDEN", plain(mark())),
  HOME_GROUP_OPTION_HIDDEN: ofDevice("HOME_GROUP_OPTION_HIDDEN", plain(mark())),
  sdui_dismissed: ofDevice("sdui_dismissed", plain(record)),
  sdui_reported: ofDevice("sdui_reported", plain(record)),

  // What the server has sent
  sdui_layout: ofDeviceByName("sdui_layout_{name}", plain(text())),
  YARVO_APP_VERSION_ANDROID: ofDevice("YARVO_APP_VERSION_ANDROID", plain(text())),
  YARVO_APP_VERSION_IOS: ofDevice("YARVO_APP_VERSION_IOS", plain(text())),
  SUPPORT_EMAIL: ofDevice("SUPPORT_EMAIL", plain(text())),
  HAS_TUTORIALS: ofDevice("HAS_TUTORIALS", plain(flag())),
  HAS_TRANSLATOR: ofDevice("HAS_TRANSLATOR", plain(flag())),
  PUSH_NOTIFICATION_CHANNEL: ofDevice("PUSH_NOTIFICATION_CHANNEL", plain(text())),
  N_DELIVERY_INTERVAL: ofDevice("N_DELIVERY_INTERVAL", plain(text())),
  SHARE_URL_TEXT: ofDevice("SHARE_URL_TEXT", plain(text())),
  GROUP_LINK_INVITE_TEXT: ofDevice("GROUP_LINK_INVITE_TEXT", plain(text())),
  bucketName: ofDevice("bucketName", plain(text())),
  bucketFolderName: ofDevice("bucketFolderName", plain(text())),
  bucketExpiry: ofDevice("bucketExpiry", plain(text())),

  // Lists of user numbers from the server, each as one text in which they occur
  SPECIAL_YARVO_NUMBERS: ofDevice("SPECIAL_YARVO_NUMBERS", plain(text())),
  SCREEN_SHOT_MESSAGE_DISABLED: ofDevice("SCREEN_SHOT_MESSAGE_DISABLED", plain(text())),
  SUPPORT_TEAM_QUONS: ofDevice("SUPPORT_TEAM_QUONS", plain(text("123456789"))),
  specialAccessYarvoLimitActions: ofDevice(
    "specialAccessYarvoLimitActions",
    plain(text("000000124")),
  ),
  // By the field of `globalState` that answers for the feature
  featureLists: ofDevice("featureLists", plain(record)),

  // Stickers
  CLEAR_STICKERS: ofDevice("CLEAR_STICKERS", plain(mark())),
  // The state of the server's catalogue that this phone holds
  STICKERS_UPDATE_DATE: ofDevice("STICKERS_UPDATE_DATE_V1", plain(text())),
  STICKERS_UPDATE_LANGUAGE: ofDevice("STICKERS_UPDATE_LANGUAGE", plain(text())),
  STICKERS_DELETED_DATE: ofDevice("STICKERS_DELETED_DATE", plain(text())),
  STICKERS_CAT_ADDED_DATE: ofDevice("STICKERS_CAT_ADDED_DATE", plain(text())),
  STICKERS_PACK_ADDED_DATE: ofDevice("STICKERS_PACK_ADDED_DATE", plain(text())),
  STICKERS_PACK_UPDATE_DATE: ofDevice("STICKERS_PACK_UPDATE_DATE", plain(text())),
  LAST_USED_STICKER_CATEGORY_NAME: ofDevice(
    "LAST_USED_STICKER_CATEGORY_NAME",
    plain(text("CAT-STICKERS-01")),
  ),
  LAST_USED_STICKER_PACK: ofDevice("LAST_USED_STICKER_PACK", plain(recordOrNull)),

  // Notifications and calls
  /** The JSON of the tapped push, as it came. */
  onNotificationOpenedApp: ofSignedIn("onNotificationOpenedApp", plain(text())),
  /** Of earlier releases: each tapped notification, by chat id, which nobody ever read. */
  clickedNotificationData: ofSignedIn("clickedNotificationData", plain(record)),
  notificationClickedId: ofSignedIn("notificationClickedId", plain(text())),
  VOIP_PUSH_TOKEN: ofDevice("VOIP_PUSH_TOKEN", plain(text())),
  PENDING_CALL_DATA: ofSignedIn("PENDING_CALL_DATA", plain(record)),
  CALL_ACCEPTED_VIA_CALLKIT: ofDevice("CALL_ACCEPTED_VIA_CALLKIT", plain(flag())),
  isIncomingCall: ofDevice("isIncomingCall", plain(flag())),
  JS_CALL_UI_ACTIVE: ofDevice("JS_CALL_UI_ACTIVE", plain(flag())),
  callLogData: ofDevice("callLogData", plain(list)),

  // Left for the device services
  isAppActive: ofDevice("isAppActive", plain(text())),
  routeName: ofDevice("routeName", plain(text())),
  callingURL: ofDevice("callingURL", plain(text())),
  socketBridgeURL: ofDevice("socketBridgeURL", plain(text())),
  sDeviceModel: ofDevice("sDeviceModel", plain(text())),
  sDeviceChannel: ofDevice("sDeviceChannel", plain(text())),
  sDeviceUdid: ofDevice("sDeviceUdid", plain(text())),
  sDefaultLanguage: ofDevice("sDefaultLanguage", plain(text())),
};
