/*
 * Maps each route name to the view it draws and the rules the navigator keeps for it. The first
 * pages of a run, `intializing`, `initSelectionPage` and `messages`, use `startView` with a
 * function that returns the component itself. The others use `lazyView`, given an import and the
 * name of the export to take from it, so one module can serve several routes, as the screenshot
 * selectors do. Flags such as `isDark` and `neverRestarted` are set only where a route departs
 * from the usual. The table is checked against `WholeRouteTable` but exported under the type
 * `RouteTable`.
 */
import { device } from "@/device";
import type { RouteTable, WholeRouteTable } from "@/ui/shell/navigation/routeRow";
import { lazyView, startView } from "@/ui/shell/views/lazyView";
import { tabs } from "./tabs";

/** With the chat list in it, so that both are drawn at once, and with what that reads as it is drawn. */
async function loadHome() {
  // All three start together, so the wait is that of the slowest and not their sum. Only the
  // module of Home is used; the chat list and the settings are awaited just to be ready, and their
  // results are dropped. If one of them fails, the whole load fails, even when Home itself has
  // arrived.
  const [{ Home }] = await Promise.all([
    import("./Home"),
    tabs.messages.view.load(),
    device.settings.whenComplete(),
  ]);
  // Reached only once the list's code and the settings are there too. It returns the component and
  // not its module, as the loaders of the other `startView` rows do.
  return Home;
}

/** The screen of each route. */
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
  messages: { concealing: "emptied", view: startView(loadHome) },
  UpdateScreen: {
    concealing: "shown",
    view: lazyView(() => import("../notices/UpdateScreen"), "UpdateScreen"),
  },

  // Sign-up, sign-in and onboarding
  loginNumberScreen: {
    concealing: "shown",
    view: lazyView(() => import("@/account/login/LoginNumber"), "LoginNumber"),
    endsWhenLeft: true,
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
  DoNotCloseModal: {
    concealing: "refused",
    isBeforePin: true,
    view: lazyView(() => import("@/account/sync/DoNotCloseModal"), "DoNotCloseModal"),
    neverRestarted: true,
  },
  verifyPin: {
    concealing: "shown",
    view: lazyView(() => import("@/account/verifyPin/VerifyPin"), "VerifyPin"),
  },
  quickGuide: {
    concealing: "shown",
    view: lazyView(() => import("@/settings/help/QuickGuide"), "QuickGuide"),
  },
  permission: {
    concealing: "shown",
    view: lazyView(() => import("@/account/permissions/Permission"), "Permission"),
  },
  forgotPassword: {
    concealing: "shown",
    view: lazyView(() => import("@/account/recovery/password/ForgotPassword"), "ForgotPassword"),
    endsWhenLeft: true,
  },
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
    isDark: true,
  },
  RegisteredQuon: {
    concealing: "shown",
    view: lazyView(() => import("@/account/number/RegisteredQuon"), "RegisteredQuon"),
  },
  verifyPassword: {
    concealing: "shown",
    view: lazyView(() => import("@/account/recovery/password/VerifyPassword"), "VerifyPassword"),
  },
  YarvoOnboard: {
    concealing: "shown",
    view: lazyView(() => import("@/account/landing/LandingScreenSlider"), "LandingScreenSlider"),
  },
  MissionStatement: {
    concealing: "shown",
    view: lazyView(() => import("@/settings/help/MissionStatement"), "MissionStatement"),
  },
  HomeScreenOnboarding: {
    concealing: "emptied",
    view: lazyView(() => import("@/contacts/invite/HomeScreenOnboarding"), "HomeScreenOnboarding"),
  },

  // Chats
  chat: {
    concealing: "refused",
    onceChatCloses: "emptied",
    view: lazyView(() => import("@/ui/chat/pair/Chat"), "Chat"),
  },
  SelectWallpaper: {
    concealing: "refused",
    onceChatCloses: "shown",
    view: lazyView(() => import("@/ui/chat/wallpapers/theme/ChatTheme"), "ChatTheme"),
  },
  chatMedia: {
    concealing: "refused",
    onceChatCloses: "emptied",
    view: lazyView(() => import("@/ui/chat/media/grid/ChatMedia"), "ChatMedia"),
  },
  forwardMessageComponent: {
    concealing: "refused",
    view: lazyView(
      () => import("@/ui/chat/share/forwardPicker/ForwardMessageComponent"),
      "ForwardMessageComponent",
    ),
  },

  // Groups
  groupChat: {
    concealing: "refused",
    view: lazyView(() => import("@/groups/screens/chat/GroupChat"), "GroupChat"),
  },
  groupDetailModal: {
    concealing: "refused",
    view: lazyView(() => import("@/groups/screens/details/GroupDetailModal"), "GroupDetailModal"),
  },
  groupLink: {
    concealing: "refused",
    view: lazyView(() => import("@/groups/screens/link/GroupLink"), "GroupLink"),
  },
  groupPendingRequests: {
    concealing: "refused",
    view: lazyView(
      () => import("@/groups/screens/requests/GroupPendingRequests"),
      "GroupPendingRequests",
    ),
  },
  GroupQrCode: {
    concealing: "refused",
    view: lazyView(() => import("@/groups/screens/qr/GroupQrCode"), "GroupQrCode"),
  },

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
  QrCode: { concealing: "shown", view: lazyView(() => import("@/contacts/qr/QrCode"), "QrCode") },
  QrCamera: {
    concealing: "emptied",
    view: lazyView(() => import("@/contacts/qr/QRCamera"), "QRCamera"),
    isDark: true,
  },
  EncryptionDetailPage: {
    concealing: "refused",
    view: lazyView(() => import("@/contacts/qr/EncryptionDetailPage"), "EncryptionDetailPage"),
  },
  searchedContactComponent: {
    concealing: "emptied",
    view: lazyView(
      () => import("@/contacts/lookup/SearchedContactComponent"),
      "SearchedContactComponent",
    ),
  },

  // Account recovery
  // The decoy PIN leads here while the second step is due.
  twoFactorVerification: {
    concealing: "emptied",
    isBeforePin: true,
    view: lazyView(
      () => import("@/account/twoStep/TwoFactorAuthentication"),
      "TwoFactorAuthentication",
    ),
  },
  email: {
    concealing: "shown",
    view: lazyView(() => import("@/account/recovery/proofs/Email"), "Email"),
  },
  accountRecovery: {
    concealing: "shown",
    view: lazyView(() => import("@/account/recovery/setup/AccountRecovery"), "AccountRecovery"),
  },
  securityQuestions: {
    concealing: "shown",
    view: lazyView(() => import("@/account/recovery/setup/SecurityQuestions"), "SecurityQuestions"),
  },
  privatePhrase: {
    concealing: "shown",
    view: lazyView(
      () => import("@/account/recovery/setup/PrivatePhraseScreen"),
      "PrivatePhraseScreen",
    ),
  },
  settings2Factor: {
    concealing: "refused",
    view: lazyView(() => import("@/account/twoStep/Settings2Factor"), "Settings2Factor"),
  },
  forgetSecurityQuestions: {
    concealing: "shown",
    view: lazyView(
      () => import("@/account/recovery/proofs/SecurityQuestions"),
      "SecurityQuestionsScreen",
    ),
  },
  changePinParentNavigator: {
    concealing: "emptied",
    view: lazyView(() => import("@/account/changePin/ChangePin"), "ChangePinScreen"),
  },
  changePassword: {
    concealing: "shown",
    view: lazyView(() => import("@/account/credentials/ChangePassword"), "ChangePassword"),
  },
  accountRecoveryMainParentNavigator: {
    concealing: "shown",
    view: lazyView(
      () => import("@/account/widgets/AccountRecoveryMain"),
      "AccountRecoveryMainScreen",
    ),
  },
  forgotPin: {
    concealing: "shown",
    view: lazyView(() => import("@/account/recovery/pin/ForgotPin"), "ForgotPin"),
    endsWhenLeft: true,
  },
  RecoverLoginIDScreen: {
    concealing: "refused",
    view: lazyView(() => import("@/account/loginId/RecoverLoginIDScreen"), "RecoverLoginIDScreen"),
  },
  InitialLoginIDScreen: {
    concealing: "refused",
    view: lazyView(() => import("@/account/loginId/InitialLoginIDScreen"), "InitialLoginIDScreen"),
  },

  // Settings
  chatViewDetails: {
    concealing: "refused",
    view: lazyView(() => import("@/settings/profile/contact/ChatViewDetails"), "ChatViewDetails"),
  },
  settings: {
    concealing: "emptied",
    view: lazyView(() => import("@/settings/tab/Setting"), "Setting"),
  },
  blockOnScreenShot: {
    concealing: "refused",
    view: lazyView(() => import("@/settings/screenshots/BlockOnScreenShot"), "BlockOnScreenShot"),
  },
  NotificationSettingPage: {
    concealing: "refused",
    view: lazyView(
      () => import("@/settings/notifications/NotificationSounds"),
      "NotificationSettingPage",
    ),
  },
  IncomingCallRingtone: {
    concealing: "emptied",
    view: lazyView(
      () => import("@/calls/screens/sound/IncomingCallRingtone"),
      "IncomingCallRingtone",
    ),
  },
  Ping: {
    concealing: "shown",
    view: lazyView(() => import("@/settings/diagnostics/PingServer"), "PingServer"),
  },
  Tutorials: {
    concealing: "shown",
    view: lazyView(() => import("@/settings/help/TutorialsScreen"), "TutorialsScreen"),
  },
  TutorialVideos: {
    concealing: "shown",
    view: lazyView(() => import("@/settings/help/TutorialVideos"), "TutorialVideos"),
  },
  editProfile: {
    concealing: "shown",
    view: lazyView(() => import("@/settings/profile/EditProfile"), "EditProfile"),
  },
  blockedPersons: {
    concealing: "emptied",
    view: lazyView(() => import("@/settings/privacy/BlockedPersons"), "BlockedPersons"),
  },
  allowCallsModal: {
    concealing: "emptied",
    view: lazyView(() => import("@/settings/privacy/AllowCallsModal"), "AllowCallsModal"),
  },
  ssBlockContactSelector: {
    concealing: "refused",
    view: lazyView(() => import("@/settings/screenshots/selectors"), "SsBlockContactSelector"),
  },
  blockUponScreenShot: {
    concealing: "refused",
    view: lazyView(
      () => import("@/settings/screenshots/BlockUponScreenShot"),
      "BlockUponScreenShot",
    ),
  },
  blockUponSsContactSelector: {
    concealing: "refused",
    view: lazyView(() => import("@/settings/screenshots/selectors"), "BlockUponSsContactSelector"),
  },
  themeModal: {
    concealing: "shown",
    view: lazyView(() => import("@/settings/theme/ThemeModal"), "ThemeModal"),
  },
  changeLanguage: {
    concealing: "shown",
    view: lazyView(() => import("@/settings/language/ChangeLanguage"), "ChangeLanguage"),
  },
  userAgreementModalParentNavigator: {
    concealing: "shown",
    view: lazyView(
      () => import("@/account/agreement/UserAgreementModal"),
      "UserAgreementModalParentNavigator",
    ),
  },
  reversePin: {
    concealing: "refused",
    view: lazyView(() => import("@/settings/protection/ReversePin"), "ReversePin"),
  },
  notifications: {
    concealing: "emptied",
    view: lazyView(() => import("@/settings/notifications/Notifications"), "Notifications"),
  },
  TouchIDSetting: {
    concealing: "shown",
    view: lazyView(() => import("@/settings/protection/TouchIDSetting"), "TouchIDSetting"),
  },
  LogFiles: {
    concealing: "refused",
    view: lazyView(() => import("@/settings/diagnostics/LogFiles"), "LogFiles"),
  },
  DbModes: {
    concealing: "refused",
    view: lazyView(() => import("@/settings/diagnostics/DbModes"), "DbModes"),
  },
  LogFileDetail: {
    concealing: "refused",
    view: lazyView(() => import("@/settings/diagnostics/LogFileDetail"), "LogFileDetail"),
  },
  StealthWipeout: {
    concealing: "emptied",
    view: lazyView(() => import("@/settings/protection/StealthWipeout"), "StealthWipeout"),
  },
  DecoyPin: {
    concealing: "emptied",
    view: lazyView(() => import("@/settings/protection/DecoyPin"), "DecoyPin"),
  },
  NotificationSetting: {
    concealing: "emptied",
    view: lazyView(
      () => import("@/settings/notifications/NotificationSetting"),
      "NotificationSetting",
    ),
  },
  DebugLogs: {
    concealing: "emptied",
    view: lazyView(() => import("@/settings/diagnostics/DebugLogs"), "DebugLogs"),
  },
  newFeatures: {
    concealing: "shown",
    view: lazyView(() => import("@/settings/help/NewFeatures"), "NewFeatures"),
  },
  HideMyQuon: {
    concealing: "emptied",
    view: lazyView(() => import("@/settings/privacy/HideMyQuon"), "HideMyQuon"),
  },
  RequirePassword: {
    concealing: "emptied",
    view: lazyView(() => import("@/settings/privacy/RequirePassword"), "RequirePassword"),
  },
  TerminateAccount: {
    concealing: "shown",
    view: lazyView(() => import("@/settings/profile/TerminateAccount"), "TerminateAccount"),
  },
  VoiceFilter: {
    concealing: "refused",
    onceChatCloses: "shown",
    view: lazyView(() => import("@/ui/chat/media/voice/VoiceFilter"), "VoiceFilter"),
  },
  VideoCallQuality: {
    concealing: "refused",
    view: lazyView(() => import("@/calls/screens/quality/VideoCallQuality"), "VideoCallQuality"),
  },
  OfflineLockedList: {
    concealing: "emptied",
    view: lazyView(() => import("@/settings/privacy/OfflineLockedList"), "OfflineLockedList"),
  },
  avatarScreen: {
    concealing: "shown",
    view: lazyView(() => import("@/account/profile/AvatarScreen"), "AvatarScreen"),
  },
  SelfDestructScreen: {
    concealing: "emptied",
    view: lazyView(() => import("@/settings/retention/SelfDestruct"), "SelfDestruct"),
  },
  DebugLogsScreen: {
    concealing: "refused",
    view: lazyView(() => import("@/settings/diagnostics/DebugFilesList"), "DebugFilesList"),
  },
  PurgeSettings: {
    concealing: "emptied",
    view: lazyView(() => import("@/settings/retention/PurgeSettings"), "PurgeSettings"),
  },

  // Backup
  BackupSettingsScreen: {
    concealing: "refused",
    view: lazyView(() => import("@/backup/screens/settings/BackupSettings"), "BackupSettings"),
  },
  GetStartedBackupScreen: {
    concealing: "refused",
    view: lazyView(() => import("@/backup/screens/settings/GetStartedBackup"), "GetStartedBackup"),
  },
  RestoreBackupScreen: {
    concealing: "refused",
    view: lazyView(() => import("@/backup/screens/restore/RestoreBackup"), "RestoreBackup"),
    noSwipe: true,
  },
  CreateBackupPhraseScreen: {
    concealing: "refused",
    view: lazyView(
      () => import("@/backup/screens/phrase/CreateBackupPhrase"),
      "CreateBackupPhrase",
    ),
  },
  VerifyBackupPhraseScreen: {
    concealing: "refused",
    view: lazyView(
      () => import("@/backup/screens/phrase/VerifyBackupPhrase"),
      "VerifyBackupPhrase",
    ),
  },
  RecoverBackupKeyScreen: {
    concealing: "refused",
    view: lazyView(() => import("@/backup/screens/phrase/RecoverBackupKey"), "RecoverBackupKey"),
  },
  BackupDB: {
    concealing: "refused",
    view: lazyView(() => import("@/backup/screens/olderBackup/BackupDB"), "BackupDB"),
  },
  CustomPromptForBackupAccount: {
    concealing: "refused",
    view: lazyView(
      () => import("@/backup/screens/olderBackup/CustomPromptForBackupAccount"),
      "EmptyPrompt",
    ),
  },

  // Linked devices
  ScanForLinkDevice: {
    concealing: "refused",
    view: lazyView(() => import("@/devicelink/screens/ScanForLinkDevice"), "ScanForLinkDevice"),
    noSwipe: true,
  },
  ScanDevice: {
    concealing: "shown",
    view: lazyView(() => import("@/devicelink/screens/ScanDevice"), "ScanDevice"),
    noSwipe: true,
  },
  ScanDevicesList: {
    concealing: "refused",
    view: lazyView(() => import("@/devicelink/screens/ScanDevicesList"), "ScanDevicesList"),
  },
} satisfies WholeRouteTable;
