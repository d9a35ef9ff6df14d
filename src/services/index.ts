import * as callSounds from "@/calls/sounds";
import { getYarvoHelperSettingForUser } from "@/core/corvel/accountSettings";
import { checkFeatureAccess, checkIfNotChinese } from "@/core/corvel/featureAccess";
import { checkAndTrimLogFile, writeLogToFile } from "@/core/debugLog";
import { getFileExtension } from "@/core/helpers/files";
import { normalizeFont } from "@/core/helpers/metrics";
import { convertStringToMax, isBase64 } from "@/core/helpers/text";
import { deleteLocalFiles } from "@/core/media/mediaFiles";
import { emitModalData } from "@/core/modals";
import { generateRandomBackgroundColor, generateRandomColorRGB } from "@/core/theme/friendColors";
import { colors } from "@/core/theme/gradients";
import { downloadDirectImage } from "@/messaging/chats/groups";
import { generateMessage, getMediaType } from "@/messaging/chats/previews";
import * as friendActions from "@/messaging/control/friends/actions";
import { blockUser, justBlockUser } from "@/messaging/control/friends/blocking";
import { deleteFilesForMessages } from "@/messaging/files/localFiles";
import { getAllFriends, getMyFriends } from "@/messaging/friends/lists";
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
import { formatNumber, isUserNumber } from "@/wire/numbers";
import { callLogOperations } from "./callLogs";
import * as callCheck from "./chat/callCheck";
import { showFinancialModal } from "./chat/caution";
import * as contents from "./chat/contents";
import { fetchAllGroupChatPrefrences } from "./chat/groupKeyMigration";
import { getChatBgColor } from "./chat/looks";
import { navigateToOfflineLockedConversations } from "./chat/offlineLocked";
import * as opening from "./chat/opening";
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
import * as companion from "./links/companion";
import { checkGroupLinkValidOrNot } from "./links/groupInvitations";
import { checkIfAnyIntentReceived, openSharedContentModal } from "./links/intents";
import { getURLData, processURLData } from "./links/invitations";
import * as launch from "./links/launch";
import { checkIfNotificationOpened } from "./links/notificationTap";
import { getWebAgent, openLink } from "./links/openLink";
import * as sharing from "./links/sharing";
import { checkSixDigit, handlePinCallback, mayTryDecoy, unlockIfWaived } from "./lock/lock";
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

export const commonMessageService = {
  ...opening,
  getChatBgColor,
  showFinancialModal,
  getAllFriends,
  getMyFriends,
};

/**
 * What the flows of every room share. All that is listed here loads with the engines, so what only
 * single screens need is left out and imported from its file: `texts/` (time labels, emoji tests,
 * mentions), `menus/`, `files/saving` and `files/sizes`.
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

  ...friendActions,
  ...keyPairs,
  ...ownDevices,
  blockUser,
  checkIfFriends,
  emitUserDetail,
  emitUserPrivacyChanged,
  generateKey,
  getFriendFromNativeSettings,
  getFriendFromNativeSettingsAsync: getFriendFromNativeSettings,
  justBlockUser,
  resetFriendColors,

  ...commonMessageService,
  ...callCheck,
  ...callSounds,
  ...callLogOperations,
  ...contents,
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
  getWebAgent,
  openLink,
  openSharedContentModal,
  processURLData,

  ...cleanUp,
  ...folders,
  ...mediaFolder,
  ...pictures,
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
};
