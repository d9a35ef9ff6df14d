import type { RouteTable } from "@/ui/shell/navigation/routeRow";
import { lazyView, startView } from "@/ui/shell/views/lazyView";
import { notAvailable } from "@/ui/shell/views/NotAvailable";

/** The screen of each route. A request for a name that isn't here changes nothing. */
export const routes: RouteTable = {
  intializing: {
    concealing: "shown",
    view: startView(async () => (await import("../startup/InitializingPage")).InitializingPage),
  },
  initSelectionPage: {
    concealing: "shown",
    view: startView(
      async () => (await import("@/account/landing/InitSelectionPage")).InitSelectionPage,
    ),
    fromLeft: true,
  },
  messages: { concealing: "emptied", view: lazyView(() => import("./Home"), "Home") },

  // Sign-up, sign-in and onboarding
  loginNumberScreen: {
    concealing: "shown",
    view: lazyView(() => import("@/account/login/LoginNumber"), "LoginNumber"),
  },
  registerNumberScreen: {
    concealing: "shown",
    view: lazyView(() => import("@/account/register/RegisterNumber"), "RegisterNumber"),
  },
  syncLoading: {
    concealing: "shown",
    view: lazyView(() => import("@/account/sync/SyncLoading"), "SyncLoading"),
    noSwipe: true,
  },
  verifyPin: {
    concealing: "shown",
    view: lazyView(() => import("@/account/verifyPin/VerifyPin"), "VerifyPin"),
  },
  quickGuide: { concealing: "refused", view: notAvailable },
  permission: {
    concealing: "shown",
    view: lazyView(() => import("@/account/permissions/Permission"), "Permission"),
  },
  forgotPassword: { concealing: "refused", view: notAvailable },
  accessDenied: {
    concealing: "shown",
    view: lazyView(() => import("@/account/blocked/BlockedPage"), "BlockedPage"),
  },
  notification: {
    concealing: "shown",
    view: lazyView(
      () => import("@/account/permissions/NotificationComponent"),
      "NotificationScreen",
    ),
  },
  deviceBlocked: {
    concealing: "shown",
    view: lazyView(() => import("@/account/blocked/BlockedPage"), "BlockedPage"),
  },
  androidPermissions: {
    concealing: "shown",
    view: lazyView(() => import("@/account/permissions/AndroidPermission"), "AndroidPermission"),
  },
  AccountSelection: {
    concealing: "shown",
    view: lazyView(() => import("@/account/quickLogin/AccountSelection"), "AccountSelection"),
  },
  QuonCaution: {
    concealing: "refused",
    view: lazyView(() => import("@/account/number/QuonCaution"), "QuonCaution"),
  },
  RegisteredQuon: {
    concealing: "shown",
    view: lazyView(() => import("@/account/number/RegisteredQuon"), "RegisteredQuon"),
  },
  verifyPassword: { concealing: "refused", view: notAvailable },
  YarvoOnboard: { concealing: "refused", view: notAvailable },
  MissionStatement: { concealing: "refused", view: notAvailable },
  HomeScreenOnboarding: { concealing: "refused", view: notAvailable },

  // Chats
  chat: { concealing: "refused", view: lazyView(() => import("@/ui/chat/pair/Chat"), "Chat") },

  // Wallpapers
  SelectWallpaper: { concealing: "refused", view: notAvailable },

  // Groups
  chatMedia: { concealing: "refused", view: notAvailable },
  forwardMessageComponent: { concealing: "refused", view: notAvailable },
  groupChat: { concealing: "refused", view: notAvailable },
  groupDetailModal: { concealing: "refused", view: notAvailable },
  groupLink: { concealing: "refused", view: notAvailable },
  groupPendingRequests: { concealing: "refused", view: notAvailable },
  GroupQrCode: { concealing: "refused", view: notAvailable },

  // Contacts and call logs
  friendsNRequests: {
    concealing: "emptied",
    view: lazyView(() => import("@/contacts/tab/FriendsNRequests"), "FriendsNRequests"),
  },
  searchByYarvoNumber: {
    concealing: "emptied",
    view: lazyView(() => import("@/contacts/add/SearchByYarvoNumber"), "SearchByYarvoNumber"),
  },
  callLogs: {
    concealing: "emptied",
    view: lazyView(() => import("@/calls/screens/log/CallLogs"), "CalllLogs"),
  },
  directMessage: {
    concealing: "emptied",
    view: lazyView(() => import("@/contacts/list/DirectMessage"), "DirectMessage"),
  },
  requests: {
    concealing: "emptied",
    view: lazyView(() => import("@/contacts/tab/SpamRequests"), "RequestsScreen"),
  },
  noContactsModal: {
    concealing: "emptied",
    view: lazyView(() => import("@/contacts/invite/NoContactsModal"), "NoContactsModal"),
  },
  DoNotCloseModal: { concealing: "refused", view: notAvailable, neverRestarted: true },
  QrCode: { concealing: "refused", view: notAvailable },
  QrCamera: { concealing: "refused", view: notAvailable },
  EncryptionDetailPage: { concealing: "refused", view: notAvailable },
  searchedContactComponent: {
    concealing: "emptied",
    view: lazyView(
      () => import("@/contacts/lookup/SearchedContactComponent"),
      "SearchedContactComponent",
    ),
  },

  // Account recovery
  // The decoy PIN leads here while the second step is due.
  twoFactorVerification: { concealing: "emptied", view: notAvailable },
  email: { concealing: "refused", view: notAvailable },
  accountRecovery: { concealing: "refused", view: notAvailable },
  securityQuestions: { concealing: "refused", view: notAvailable },
  privatePhrase: { concealing: "refused", view: notAvailable },
  settings2Factor: { concealing: "refused", view: notAvailable },
  forgetSecurityQuestions: { concealing: "refused", view: notAvailable },
  changePinParentNavigator: {
    concealing: "emptied",
    view: lazyView(() => import("@/account/changePin/ChangePin"), "ChangePinScreen"),
  },
  changePassword: { concealing: "refused", view: notAvailable },
  accountRecoveryMainParentNavigator: {
    concealing: "shown",
    view: lazyView(
      () => import("@/account/widgets/AccountRecoveryMain"),
      "AccountRecoveryMainScreen",
    ),
  },
  forgotPin: { concealing: "refused", view: notAvailable },
  UpdateScreen: { concealing: "refused", view: notAvailable },
  RecoverLoginIDScreen: { concealing: "refused", view: notAvailable },
  InitialLoginIDScreen: { concealing: "refused", view: notAvailable },

  // Settings
  chatViewDetails: { concealing: "refused", view: notAvailable },
  settings: {
    concealing: "emptied",
    view: lazyView(() => import("@/settings/tab/Setting"), "Setting"),
  },
  blockOnScreenShot: { concealing: "refused", view: notAvailable },
  NotificationSettingPage: { concealing: "refused", view: notAvailable },
  IncomingCallRingtone: {
    concealing: "refused",
    view: lazyView(
      () => import("@/calls/screens/sound/IncomingCallRingtone"),
      "IncomingCallRingtone",
    ),
  },
  Ping: { concealing: "refused", view: notAvailable },
  Tutorials: { concealing: "refused", view: notAvailable },
  TutorialVideos: { concealing: "refused", view: notAvailable },

  // Privacy and security
  editProfile: { concealing: "refused", view: notAvailable },
  blockedPersons: { concealing: "emptied", view: notAvailable },
  allowCallsModal: { concealing: "refused", view: notAvailable },
  ssBlockContactSelector: { concealing: "refused", view: notAvailable },
  blockUponScreenShot: { concealing: "refused", view: notAvailable },
  blockUponSsContactSelector: { concealing: "refused", view: notAvailable },
  themeModal: { concealing: "refused", view: notAvailable },
  changeLanguage: { concealing: "refused", view: notAvailable },
  userAgreementModalParentNavigator: {
    concealing: "shown",
    view: lazyView(
      () => import("@/account/agreement/UserAgreementModal"),
      "UserAgreementModalParentNavigator",
    ),
  },
  reversePin: { concealing: "refused", view: notAvailable },
  notifications: { concealing: "refused", view: notAvailable },
  TouchIDSetting: { concealing: "refused", view: notAvailable },
  LogFiles: { concealing: "refused", view: notAvailable },
  DbModes: { concealing: "refused", view: notAvailable },
  LogFileDetail: { concealing: "refused", view: notAvailable },
  StealthWipeout: { concealing: "refused", view: notAvailable },
  DecoyPin: {
    concealing: "emptied",
    view: lazyView(() => import("@/settings/decoy/DecoyPin"), "DecoyPin"),
  },
  NotificationSetting: { concealing: "refused", view: notAvailable },
  DebugLogs: { concealing: "refused", view: notAvailable },
  newFeatures: { concealing: "refused", view: notAvailable },
  HideMyQuon: { concealing: "refused", view: notAvailable },
  RequirePassword: { concealing: "refused", view: notAvailable },
  TerminateAccount: { concealing: "refused", view: notAvailable },
  VoiceFilter: {
    concealing: "refused",
    view: lazyView(() => import("@/ui/chat/media/voice/VoiceFilter"), "VoiceFilter"),
  },
  VideoCallQuality: {
    concealing: "refused",
    view: lazyView(() => import("@/calls/screens/quality/VideoCallQuality"), "VideoCallQuality"),
  },
  OfflineLockedList: { concealing: "emptied", view: notAvailable },
  avatarScreen: {
    concealing: "shown",
    view: lazyView(() => import("@/account/profile/AvatarScreen"), "AvatarScreen"),
  },
  SelfDestructScreen: { concealing: "refused", view: notAvailable },
  DebugLogsScreen: { concealing: "refused", view: notAvailable },
  PurgeSettings: { concealing: "refused", view: notAvailable },

  // Backup
  BackupSettingsScreen: { concealing: "refused", view: notAvailable },
  GetStartedBackupScreen: { concealing: "refused", view: notAvailable },
  RestoreBackupScreen: { concealing: "refused", view: notAvailable },
  CreateBackupPhraseScreen: { concealing: "refused", view: notAvailable },
  VerifyBackupPhraseScreen: { concealing: "refused", view: notAvailable },
  RecoverBackupKeyScreen: { concealing: "refused", view: notAvailable },
  BackupDB: { concealing: "refused", view: notAvailable },
  CustomPromptForBackupAccount: { concealing: "refused", view: notAvailable },

  // Linked devices
  ScanForLinkDevice: { concealing: "refused", view: notAvailable },
  ScanDevice: { concealing: "refused", view: notAvailable },
  ScanDevicesList: { concealing: "refused", view: notAvailable },
};
