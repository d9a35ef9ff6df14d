import type { RouteTable } from "@/ui/shell/navigation/routeRow";
import { lazyView, startView } from "@/ui/shell/views/lazyView";
import { notAvailable } from "@/ui/shell/views/NotAvailable";

/** The screen of each route. A request for a name that isn't here changes nothing. */
export const routes: RouteTable = {
  intializing: {
    view: startView(async () => (await import("../startup/InitializingPage")).InitializingPage),
  },
  initSelectionPage: {
    view: startView(
      async () => (await import("@/account/landing/InitSelectionPage")).InitSelectionPage,
    ),
    fromLeft: true,
  },
  messages: { view: lazyView(() => import("./Home"), "Home") },

  // Sign-up, sign-in and onboarding
  loginNumberScreen: { view: lazyView(() => import("@/account/login/LoginNumber"), "LoginNumber") },
  registerNumberScreen: {
    view: lazyView(() => import("@/account/register/RegisterNumber"), "RegisterNumber"),
  },
  syncLoading: {
    view: lazyView(() => import("@/account/sync/SyncLoading"), "SyncLoading"),
    noSwipe: true,
  },
  verifyPin: { view: lazyView(() => import("@/account/verifyPin/VerifyPin"), "VerifyPin") },
  quickGuide: { view: notAvailable },
  permission: { view: lazyView(() => import("@/account/permissions/Permission"), "Permission") },
  forgotPassword: { view: notAvailable },
  accessDenied: { view: lazyView(() => import("@/account/blocked/BlockedPage"), "BlockedPage") },
  notification: {
    view: lazyView(
      () => import("@/account/permissions/NotificationComponent"),
      "NotificationScreen",
    ),
  },
  deviceBlocked: { view: lazyView(() => import("@/account/blocked/BlockedPage"), "BlockedPage") },
  androidPermissions: {
    view: lazyView(() => import("@/account/permissions/AndroidPermission"), "AndroidPermission"),
  },
  AccountSelection: {
    view: lazyView(() => import("@/account/quickLogin/AccountSelection"), "AccountSelection"),
  },
  QuonCaution: { view: lazyView(() => import("@/account/number/QuonCaution"), "QuonCaution") },
  RegisteredQuon: {
    view: lazyView(() => import("@/account/number/RegisteredQuon"), "RegisteredQuon"),
  },
  verifyPassword: { view: notAvailable },
  YarvoOnboard: { view: notAvailable },
  MissionStatement: { view: notAvailable },
  HomeScreenOnboarding: { view: notAvailable },

  // Chats
  chat: { view: lazyView(() => import("@/ui/chat/pair/Chat"), "Chat") },

  // Wallpapers
  SelectWallpaper: { view: notAvailable },

  // Groups
  chatMedia: { view: notAvailable },
  forwardMessageComponent: { view: notAvailable },
  groupChat: { view: notAvailable },
  groupDetailModal: { view: notAvailable },
  groupLink: { view: notAvailable },
  groupPendingRequests: { view: notAvailable },
  GroupQrCode: { view: notAvailable },

  // Contacts and call logs
  friendsNRequests: {
    view: lazyView(() => import("@/contacts/tab/FriendsNRequests"), "FriendsNRequests"),
  },
  searchByYarvoNumber: {
    view: lazyView(() => import("@/contacts/add/SearchByYarvoNumber"), "SearchByYarvoNumber"),
  },
  callLogs: { view: notAvailable },
  directMessage: { view: lazyView(() => import("@/contacts/list/DirectMessage"), "DirectMessage") },
  requests: { view: lazyView(() => import("@/contacts/tab/SpamRequests"), "RequestsScreen") },
  noContactsModal: {
    view: lazyView(() => import("@/contacts/invite/NoContactsModal"), "NoContactsModal"),
  },
  DoNotCloseModal: { view: notAvailable, neverRestarted: true },
  QrCode: { view: notAvailable },
  QrCamera: { view: notAvailable },
  EncryptionDetailPage: { view: notAvailable },
  searchedContactComponent: {
    view: lazyView(
      () => import("@/contacts/lookup/SearchedContactComponent"),
      "SearchedContactComponent",
    ),
  },

  // Account recovery
  twoFactorVerification: { view: notAvailable },
  email: { view: notAvailable },
  accountRecovery: { view: notAvailable },
  securityQuestions: { view: notAvailable },
  privatePhrase: { view: notAvailable },
  settings2Factor: { view: notAvailable },
  forgetSecurityQuestions: { view: notAvailable },
  changePinParentNavigator: {
    view: lazyView(() => import("@/account/changePin/ChangePin"), "ChangePinScreen"),
  },
  changePassword: { view: notAvailable },
  accountRecoveryMainParentNavigator: {
    view: lazyView(
      () => import("@/account/widgets/AccountRecoveryMain"),
      "AccountRecoveryMainScreen",
    ),
  },
  forgotPin: { view: notAvailable },
  UpdateScreen: { view: notAvailable },
  RecoverLoginIDScreen: { view: notAvailable },
  InitialLoginIDScreen: { view: notAvailable },

  // Settings
  chatViewDetails: { view: notAvailable },
  settings: { view: lazyView(() => import("@/settings/tab/Setting"), "Setting") },
  blockOnScreenShot: { view: notAvailable },
  NotificationSettingPage: { view: notAvailable },
  IncomingCallRingtone: { view: notAvailable },
  Ping: { view: notAvailable },
  Tutorials: { view: notAvailable },
  TutorialVideos: { view: notAvailable },

  // Privacy and security
  editProfile: { view: notAvailable },
  blockedPersons: { view: notAvailable },
  allowCallsModal: { view: notAvailable },
  ssBlockContactSelector: { view: notAvailable },
  blockUponScreenShot: { view: notAvailable },
  blockUponSsContactSelector: { view: notAvailable },
  themeModal: { view: notAvailable },
  changeLanguage: { view: notAvailable },
  userAgreementModalParentNavigator: {
    view: lazyView(
      () => import("@/account/agreement/UserAgreementModal"),
      "UserAgreementModalParentNavigator",
    ),
  },
  reversePin: { view: notAvailable },
  notifications: { view: notAvailable },
  TouchIDSetting: { view: notAvailable },
  LogFiles: { view: notAvailable },
  DbModes: { view: notAvailable },
  LogFileDetail: { view: notAvailable },
  StealthWipeout: { view: notAvailable },
  DecoyPin: { view: lazyView(() => import("@/settings/decoy/DecoyPin"), "DecoyPin") },
  NotificationSetting: { view: notAvailable },
  DebugLogs: { view: notAvailable },
  newFeatures: { view: notAvailable },
  HideMyQuon: { view: notAvailable },
  RequirePassword: { view: notAvailable },
  TerminateAccount: { view: notAvailable },
  VoiceFilter: { view: notAvailable },
  VideoCallQuality: { view: notAvailable },
  OfflineLockedList: { view: notAvailable },
  avatarScreen: { view: lazyView(() => import("@/account/profile/AvatarScreen"), "AvatarScreen") },
  SelfDestructScreen: { view: notAvailable },
  DebugLogsScreen: { view: notAvailable },
  PurgeSettings: { view: notAvailable },

  // Backup
  BackupSettingsScreen: { view: notAvailable },
  GetStartedBackupScreen: { view: notAvailable },
  RestoreBackupScreen: { view: notAvailable },
  CreateBackupPhraseScreen: { view: notAvailable },
  VerifyBackupPhraseScreen: { view: notAvailable },
  RecoverBackupKeyScreen: { view: notAvailable },
  BackupDB: { view: notAvailable },
  CustomPromptForBackupAccount: { view: notAvailable },

  // Linked devices
  ScanForLinkDevice: { view: notAvailable },
  ScanDevice: { view: notAvailable },
  ScanDevicesList: { view: notAvailable },
};
