/*
 * Maps route names to the views that draw them, and keeps a few options of routes in a second
 * table. Each import sits inside a function and runs only once that function is called.
 * `startView` is given a loader that picks the component out of the module itself, while
 * `lazyView` is given the module's loader and the name of the export as a string. That string need
 * not match the route: `requests` takes `RequestsScreen`, and both `accessDenied` and
 * `deviceBlocked` take `BlockedPage`. Names without a page of their own share the one
 * `notAvailable` view.
 */
import type { RouteName } from "@/core/navigation";
import type { ScreenProps } from "./navigation/screenProps";
import { type LazyView, lazyView, startView } from "./views/lazyView";
import { notAvailable } from "./views/NotAvailable";

/** The screen of each route. A request for a name that isn't here changes nothing. */
export const routes: { [Name in RouteName]?: LazyView<ScreenProps<Name>> } = {
  intializing: startView(async () => (await import("./startup/InitializingPage")).InitializingPage),
  initSelectionPage: startView(
    async () => (await import("@/account/landing/InitSelectionPage")).InitSelectionPage,
  ),
  messages: lazyView(() => import("./tabs/BottomTabs"), "BottomTabs"),

  // Sign-up, sign-in and onboarding
  loginNumberScreen: lazyView(() => import("@/account/login/LoginNumber"), "LoginNumber"),
  registerNumberScreen: lazyView(
    () => import("@/account/register/RegisterNumber"),
    "RegisterNumber",
  ),
  syncLoading: lazyView(() => import("@/account/sync/SyncLoading"), "SyncLoading"),
  verifyPin: lazyView(() => import("@/account/verifyPin/VerifyPin"), "VerifyPin"),
  quickGuide: notAvailable,
  permission: lazyView(() => import("@/account/permissions/Permission"), "Permission"),
  forgotPassword: notAvailable,
  accessDenied: lazyView(() => import("@/account/blocked/BlockedPage"), "BlockedPage"),
  notification: lazyView(
    () => import("@/account/permissions/NotificationComponent"),
    "NotificationScreen",
  ),
  deviceBlocked: lazyView(() => import("@/account/blocked/BlockedPage"), "BlockedPage"),
  androidPermissions: lazyView(
    () => import("@/account/permissions/AndroidPermission"),
    "AndroidPermission",
  ),
  AccountSelection: lazyView(
    () => import("@/account/quickLogin/AccountSelection"),
    "AccountSelection",
  ),
  QuonCaution: lazyView(() => import("@/account/number/QuonCaution"), "QuonCaution"),
  RegisteredQuon: lazyView(() => import("@/account/number/RegisteredQuon"), "RegisteredQuon"),
  verifyPassword: notAvailable,
  YarvoOnboard: notAvailable,
  MissionStatement: notAvailable,
  HomeScreenOnboarding: notAvailable,

  // Chats
  chat: lazyView(() => import("@/ui/chat/screen/Chat"), "Chat"),

  // Wallpapers
  SelectWallpaper: notAvailable,

  // Groups
  chatMedia: notAvailable,
  forwardMessageComponent: notAvailable,
  groupChat: notAvailable,
  groupDetailModal: notAvailable,
  groupLink: notAvailable,
  groupPendingRequests: notAvailable,
  GroupQrCode: notAvailable,

  // Contacts and call logs
  friendsNRequests: lazyView(() => import("@/contacts/tab/FriendsNRequests"), "FriendsNRequests"),
  searchByYarvoNumber: lazyView(
    () => import("@/contacts/add/SearchByYarvoNumber"),
    "SearchByYarvoNumber",
  ),
  callLogs: notAvailable,
  directMessage: lazyView(() => import("@/contacts/list/DirectMessage"), "DirectMessage"),
  requests: lazyView(() => import("@/contacts/tab/SpamRequests"), "RequestsScreen"),
  noContactsModal: lazyView(() => import("@/contacts/invite/NoContactsModal"), "NoContactsModal"),
  DoNotCloseModal: notAvailable,
  QrCode: notAvailable,
  QrCamera: notAvailable,
  EncryptionDetailPage: notAvailable,
  searchedContactComponent: lazyView(
    () => import("@/contacts/lookup/SearchedContactComponent"),
    "SearchedContactComponent",
  ),

  // Account recovery
  twoFactorVerification: notAvailable,
  email: notAvailable,
  accountRecovery: notAvailable,
  securityQuestions: notAvailable,
  privatePhrase: notAvailable,
  settings2Factor: notAvailable,
  forgetSecurityQuestions: notAvailable,
  changePinParentNavigator: lazyView(
    () => import("@/account/changePin/ChangePin"),
    "ChangePinScreen",
  ),
  changePassword: notAvailable,
  accountRecoveryMainParentNavigator: lazyView(
    () => import("@/account/widgets/AccountRecoveryMain"),
    "AccountRecoveryMainScreen",
  ),
  forgotPin: notAvailable,
  UpdateScreen: notAvailable,
  RecoverLoginIDScreen: notAvailable,
  InitialLoginIDScreen: notAvailable,

  // Settings
  chatViewDetails: notAvailable,
  settings: lazyView(() => import("@/settings/tab/Setting"), "Setting"),
  blockOnScreenShot: notAvailable,
  NotificationSettingPage: notAvailable,
  IncomingCallRingtone: notAvailable,
  Ping: notAvailable,
  Tutorials: notAvailable,
  TutorialVideos: notAvailable,

  // Privacy and security
  editProfile: notAvailable,
  blockedPersons: notAvailable,
  allowCallsModal: notAvailable,
  ssBlockContactSelector: notAvailable,
  blockUponScreenShot: notAvailable,
  blockUponSsContactSelector: notAvailable,
  themeModal: notAvailable,
  changeLanguage: notAvailable,
  userAgreementModalParentNavigator: lazyView(
    () => import("@/account/agreement/UserAgreementModal"),
    "UserAgreementModalParentNavigator",
  ),
  reversePin: notAvailable,
  notifications: notAvailable,
  TouchIDSetting: notAvailable,
  LogFiles: notAvailable,
  DbModes: notAvailable,
  LogFileDetail: notAvailable,
  StealthWipeout: notAvailable,
  DecoyPin: lazyView(() => import("@/settings/decoy/DecoyPin"), "DecoyPin"),
  NotificationSetting: notAvailable,
  DebugLogs: notAvailable,
  newFeatures: notAvailable,
  HideMyQuon: notAvailable,
  RequirePassword: notAvailable,
  TerminateAccount: notAvailable,
  VoiceFilter: notAvailable,
  VideoCallQuality: notAvailable,
  OfflineLockedList: notAvailable,
  avatarScreen: lazyView(() => import("@/account/profile/AvatarScreen"), "AvatarScreen"),
  SelfDestructScreen: notAvailable,
  DebugLogsScreen: notAvailable,
  PurgeSettings: notAvailable,

  // Backup
  BackupSettingsScreen: notAvailable,
  GetStartedBackupScreen: notAvailable,
  RestoreBackupScreen: notAvailable,
  CreateBackupPhraseScreen: notAvailable,
  VerifyBackupPhraseScreen: notAvailable,
  RecoverBackupKeyScreen: notAvailable,
  BackupDB: notAvailable,
  CustomPromptForBackupAccount: notAvailable,

  // Linked devices
  ScanForLinkDevice: notAvailable,
  ScanDevice: notAvailable,
  ScanDevicesList: notAvailable,
};

/**
 * Kept apart from the views, by the same route names. A route without an entry has neither option,
 * so a lookup such as `routeOptions.chat` gives `undefined` and has to be read with that in mind.
 * Each flag can only be `true` or absent, so an option is turned off by leaving it out, not by
 * writing `false`. The two are independent: `initSelectionPage` sets `fromLeft` and says nothing
 * of the swipe, and `syncLoading` does the reverse.
 */
export const routeOptions: { [Name in RouteName]?: { fromLeft?: true; noSwipe?: true } } = {
  initSelectionPage: { fromLeft: true },
  syncLoading: { noSwipe: true },
};
