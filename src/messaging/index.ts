/*
 * Gathers the operations of messaging's modules into three plain objects, through which other code
 * can call them. Nothing is computed here: the objects are put together once, when the module
 * loads, and hold the imported functions themselves. In `messagesService` a later spread replaces
 * an earlier function of the same name without a warning, so the order of the spreads matters. In
 * `messageGroupSrv` some functions go by two names, such as `processSendingMessage` and
 * `addVemmoMediaMessage`, and a change to one reaches the callers of both.
 */
import { chatOperations } from "./chats";
import { createFirstGroup } from "./chats/groups";
import { controlOperations } from "./control";
import { openQuickChat } from "./control/chats/opening";
import { friendOperations } from "./friends";
import { showKeyChangeAlert } from "./keys/prompt";
import { emitKeyChangeToAllFriends, initKeyChangeProcessV2 } from "./keys/rotation";
import * as verification from "./keys/verification";
import { outboxOperations } from "./outbox";
import { receiveOperations } from "./receive";
import { updateMessageReaction } from "./receive/reactions/apply";
import { setChatLastReactionMessage } from "./receive/reactions/lastReaction";
import { sendOperations } from "./send";
import { resendMessage } from "./send/send";
import * as toGroups from "./send/toGroups";
import * as uncalled from "./uncalled";
import { processKeyChange, processKeyChangeCase, updateExistingMessage } from "./uncalled";

export { markCallIdAsNativeProcessed } from "./state";

/** Everything one-to-one: sending, receiving, friends, and the upkeep of chats. */
export const messagesService = {
  ...sendOperations,
  ...receiveOperations,
  ...outboxOperations,
  ...friendOperations,
  ...chatOperations,
  ...controlOperations,
  ...verification,
  ...uncalled,
  showKeyChangeAlert,
};

/** Messaging's share of groups, and the change of the account's key, which concerns both. */
export const messageGroupSrv = {
  createFirstGroup,
  processKeyChange,
  processKeyChangeCase,
  updateExistingMessage,
  updateMessageReaction,
  setChatLastReactionMessage,
  encryptMessage: toGroups.encryptForGroup,
  emitRemoveUserFromPendingDownloads: toGroups.emitRemoveUserFromPendingDownloads,
  emitResendMessage: resendMessage,
  processSendingMessage: toGroups.processSendingMessage,
  addVemmoMediaMessage: toGroups.processSendingMessage,
  initKeyChangeProcess: initKeyChangeProcessV2,
  initKeyChangeProcessV2,
  emitKeyChangeToAllFriends,
};

/**
 * The same function as in its own module, under the name that callers of this object use.
 */
export const msgCommonSrv = { openQuickChat };
