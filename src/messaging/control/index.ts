/*
 * Gathers the operations on chats, locks, friends, calls, notices and the account's own devices
 * into one flat object. Modules that are spread in give all their exports under their own names,
 * so a new export there becomes an operation without a change here, and of two equal names the
 * later entry wins. Functions imported by name appear only if they are listed. Some go by a second
 * name: both names of the friend sync lead to the same function, and so to the same queue and
 * stored progress.
 */
import { emitUserDetail, emitUserPrivacyChanged } from "../friends/ownDetails";
import * as ownDevices from "../telling/ownDevices";
import * as calls from "./calls/routing";
import { processConversationListner } from "./chats/conversationEvents";
import { deleteChat, processConversationDeletedMessage } from "./chats/erased";
import { addConversationDeleteMessage, deleteChatForEveryOne } from "./chats/erasing";
import { getAndAddConversation } from "./chats/fetched";
import { processChatInit, processGroupInit } from "./chats/initialMerge";
import { followNamedChats } from "./chats/named";
import { initSendMessage } from "./chats/opening";
import { processReplayedEvent } from "./chats/replayed";
import { processSpamRequests } from "./chats/requests";
import * as timers from "./chats/timers";
import * as actions from "./friends/actions";
import { blockUser, justBlockUser } from "./friends/blocking";
import * as friendInfo from "./friends/friendInfo";
import { friendsOnSocketSync, listAndRefreshFriends } from "./friends/resync";
import {
  applyBlockUponSsToConversation,
  emitChatLockDataToServer,
  getMyScreenshotLocksForFriend,
  sendMyScreenshotLocksToFriend,
} from "./locks/chatLocks";
import { addOfflineLockMessage } from "./locks/lockMessages";
import { initInAppNotification, showInAppNotification } from "./notices/banner";
import * as tappedPush from "./notices/tappedPush";
import { timeDifference } from "./notices/timeDifference";
import { vibrateOnShakeHeadEmoji } from "./notices/vibration";
import { processUpdateUserSetting } from "./ownDevices/accountSettings";
import * as accounts from "./ownDevices/accounts";
import { processSyncUserSettings } from "./ownDevices/settingsSync";
import { repeatForgotten } from "./putBack";

/**
 * Naming these two keeps them out of the rest object, and so out of `controlOperations`; any other
 * export of `./friends/actions` gets in. The rest object is a copy made while this module loads,
 * so that module's exports must be initialised by then, which an import cycle could prevent.
 */
const { actionMessage, emitInfo, ...actionOperations } = actions;

/** Everything that keeps chats, contacts and settings in step, as opposed to carrying messages. */
export const controlOperations = {
  processConversationListner,
  getAndAddConversation,
  ...timers,
  processChatInit,
  processGroupInit,
  processSpamRequests,
  followNamedChats,

  addConversationDeleteMessage,
  deleteChat,
  deleteChatForEveryOne,
  processConversationDeletedMessage,
  processReplayedEvent,
  initSendMessage,

  addOfflineLockMessage,
  applyBlockUponSsToConversation,
  emitChatLockDataToServer,
  getMyScreenshotLocksForFriend,
  sendMyScreenshotLocksToFriend,

  ...actionOperations,
  ...friendInfo,
  blockUser,
  justBlockUser,
  emitUserDetail,
  emitUserPrivacyChanged,
  getMyFriends: listAndRefreshFriends,
  friendsOnSocketSync,
  syncFriendOnSocketInit: friendsOnSocketSync,

  repeatForgotten,

  ...ownDevices,
  ...accounts,
  processSyncUserSettings,
  processUpdateUserSetting,

  ...calls,
  ...tappedPush,
  initInAppNotification,
  showInAppNotification,
  timeDifference,
  vibrateOnShakeHeadEmoji,
};
