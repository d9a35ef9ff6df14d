/*
 * Gathers functions from many modules into two flat objects. `commonMessageService` holds a
 * handful for chats and is itself spread into `commonService`, which adds whole modules,
 * ready-made groups of operations and single functions. The spreads run once, when this module is
 * evaluated, and copy the values of that moment. Where two sources share a name, the later one
 * wins without a warning, so the order of the entries matters. Replacing a function on either
 * object changes that property alone: modules that import the function directly go on calling the
 * original.
 */
import * as callSounds from "@/calls/sounds";
import { playCallEndSound } from "@/calls/uncalled/sounds";
import { getYarvoHelperSettingForUser } from "@/core/corvel/accountSettings";
import { checkFeatureAccess } from "@/core/corvel/featureAccess";
import { writeLogToFile } from "@/core/debugLog";
import { getFileExtension } from "@/core/helpers/files";
import { deleteLocalFiles } from "@/core/media/mediaFiles";
import { emitModalData } from "@/core/modals";
import { colors } from "@/core/theme/gradients";
import {
  checkAndTrimLogFile,
  checkIfNotChinese,
  convertStringToMax,
  generateRandomBackgroundColor,
  generateRandomColorRGB,
  isBase64,
  normalizeFont,
} from "@/core/uncalled";
import { downloadDirectImage } from "@/messaging/chats/groups";
import { getMediaType } from "@/messaging/chats/lines";
import { generateMessage } from "@/messaging/chats/messageLines";
import * as friendActions from "@/messaging/control/friends/actions";
import { blockUser, justBlockUser } from "@/messaging/control/friends/blocking";
import { deleteFilesForMessages } from "@/messaging/files/localFiles";
import { getAllFriends, listAndTellFriends } from "@/messaging/friends/lists";
import {
  checkIfFriends,
  createChatID,
  getFriendFromNativeSettings,
} from "@/messaging/friends/lookup";
import { emitUserDetail, emitUserPrivacyChanged } from "@/messaging/friends/ownDetails";
import { generateKey } from "@/messaging/friends/store";
import * as keyPairs from "@/messaging/keys/keyPairs";
import * as ownDevices from "@/messaging/telling/ownDevices";
import { emitSeenMessageEvent } from "@/messaging/telling/readSync";
import {
  emitConversationReadSync,
  emitFavoriteChatSync,
  emitFriendActionChanged,
  setDeviceUserKeys,
  updateFriendEmitter,
} from "@/messaging/uncalled";
import { formatNumber, isUserNumber } from "@/wire/numbers";
import { callLogOperations } from "./callLogs";
import * as callCheck from "./chat/callCheck";
import { showFinancialModal } from "./chat/caution";
import { fetchAllGroupChatPrefrences } from "./chat/groupKeyMigration";
import { getChatBgColor } from "./chat/looks";
import { navigateToOfflineLockedConversations } from "./chat/offlineLocked";
import * as chatOpening from "./chat/opening";
import * as access from "./checks/access";
import * as names from "./checks/names";
import * as searchLockout from "./checks/searchLockout";
import * as secrets from "./checks/secrets";
import { resetFriendColors } from "./contacts/resetFriendColors";
import { updateNotificationBadge } from "./device/badge";
import * as permissions from "./device/permissions";
import * as preferences from "./device/preferences";
import * as sounds from "./device/sounds";
import { showMainSpinner } from "./device/spinner";
import * as surface from "./device/surface";
import * as cleanUp from "./files/cleanUp";
import * as folders from "./files/folders";
import * as mediaFolder from "./files/mediaFolder";
import * as pictures from "./files/pictures";
import * as uncalledFiles from "./files/uncalled";
import * as companion from "./links/companion";
import { checkGroupLinkValidOrNot } from "./links/groupInvitations";
import { checkIfAnyIntentReceived, openSharedContentModal } from "./links/intents";
import { getURLData, processURLData } from "./links/invitations";
import * as launch from "./links/launch";
import { checkIfNotificationOpened } from "./links/notificationTap";
import { openLink } from "./links/openLink";
import * as sharing from "./links/sharing";
import { handlePinCallback } from "./lock/entries";
import { checkSixDigit, mayTryDecoy, unlockIfWaived } from "./lock/lock";
import { retentionOperations } from "./retention";
import { securityOperations } from "./security";
import * as biometricPrompts from "./security/biometricPrompts";
import { addScreenLogToServer } from "./server/activity";
import { handleGroupCategoriesLocalized } from "./server/groupCategories";
import { getMaintenanceStatus } from "./server/maintenance";
import { getDailyMessages, initAppMetaData } from "./server/settings";
import * as updates from "./server/updates";
import * as versions from "./server/versions";
import { sessionOperations } from "./session";
import * as restart from "./session/restart";
import { setSystemTimezone } from "./texts/timePatterns";
import * as uncalled from "./uncalled";
import { openGroupChat } from "./uncalled";

/**
 * These four lines take single names out of a module before the rest of it is spread into a
 * service. The names on the left are bound here just to be left out. Here that leaves
 * `create60x60Image` and `downloadUserImage`, while the two helpers that write raw pictures stay
 * internal to the file services. A new export of the module joins `commonService` by itself unless
 * it is named here too.
 */
const { writePicture, newCacheFile, ...pictureOperations } = pictures;
/**
 * What remains goes into `commonMessageService` and from there into `commonService`, so a name
 * that is removed from this list turns up in both.
 */
const { opening, requireGroup, groupMessages, ...openingOperations } = chatOpening;
/**
 * `removeFrom` deletes whatever its caller's test picks in any folder, and serves other clean-ups
 * as a building block. The ready-made ones stay, among them `emptyIdleCache` together with
 * `workingInCache`, which share one set of running work and are of use only as a pair.
 */
const { removeFrom, ...cleanUpOperations } = cleanUp;
/**
 * The remaining actions are spread ahead of `blockUser`, `justBlockUser` and the other single
 * friend functions, so those would replace an action of the same name.
 */
const { actionMessage, emitInfo, ...friendActionOperations } = friendActions;

/**
 * `openGroupChat` comes from the uncalled services and not from the opening module. It stands
 * after the spread, so it would win over a function of that name there. `commonService` later
 * spreads the uncalled services as a whole and so sets the same function once more. `getMyFriends`
 * is another name for `listAndTellFriends`, and is not the same function as `getAllFriends`.
 * Because this object is spread into `commonService` when that is built, it has to be declared
 * first, and an entry that is added to it afterwards at run time doesn't reach the larger one.
 */
export const commonMessageService = {
  ...openingOperations,
  openGroupChat,
  getChatBgColor,
  showFinancialModal,
  getAllFriends,
  getMyFriends: listAndTellFriends,
};

/**
 * The services under one name, for tests alone: the app imports each from its own file, so that
 * nothing loads before somebody needs it.
 */
export const commonService = {
  ...securityOperations,
  ...sessionOperations,
  ...retentionOperations,
  checkSixDigit,
  handlePinCallback,
  mayTryDecoy,
  unlockIfWaived,

  checkAndTrimLogFile,
  checkFeatureAccess,
  checkIfNotChinese,
  checkIfUserNumber: isUserNumber,
  colors,
  convertStringToMax,
  emitModalData,
  formatNumber,
  generateRandomBackgroundColor,
  generateRandomColorRGB,
  getFileExtension,
  getYarvoHelperSettingForUser,
  isBase64,
  normalizeFont,
  writeLogToFile,

  ...friendActionOperations,
  ...keyPairs,
  ...ownDevices,
  blockUser,
  checkIfFriends,
  emitConversationReadSync,
  emitFavoriteChatSync,
  emitFriendActionChanged,
  emitUserDetail,
  emitUserPrivacyChanged,
  generateKey,
  getFriendFromNativeSettings,
  getFriendFromNativeSettingsAsync: getFriendFromNativeSettings,
  justBlockUser,
  setDeviceUserKeys,
  updateFriendEmitter,
  resetFriendColors,

  ...commonMessageService,
  ...callCheck,
  ...callSounds,
  playCallEndSound,
  ...callLogOperations,
  createChatID,
  emitSeenMessageEvent,
  fetchAllGroupChatPrefrences,
  generateMessage,
  getMediaType,
  navigateToOfflineLockedConversations,

  ...updates,
  ...versions,
  addScreenLogToServer,
  getDailyMessages,
  getMaintenanceStatus,
  handleGroupCategoriesLocalized,
  initAppMetaData,

  ...companion,
  ...launch,
  ...sharing,
  checkGroupLinkValidOrNot,
  checkIfAnyIntentReceived,
  checkIfNotificationOpened,
  getURLData,
  openLink,
  openSharedContentModal,
  processURLData,

  ...cleanUpOperations,
  ...folders,
  ...mediaFolder,
  ...pictureOperations,
  deleteFilesForMessages,
  deleteLocalFiles,
  downloadDirectImage,

  ...access,
  ...names,
  ...searchLockout,
  ...secrets,

  ...biometricPrompts,
  ...permissions,
  ...preferences,
  ...restart,
  ...sounds,
  ...surface,
  setSystemTimezone,
  showMainSpinner,
  updateNotificationBadge,

  ...uncalled,
  ...uncalledFiles,
};
