/*
 * Gathers the chat operations of several modules into one flat object, so that a caller needs only
 * `conversationOperations`.
 */
import { noteChatChange } from "../engine/announcing";
import * as chatList from "./chatList";
import { getAllConversationsWithDotZero } from "./dotZeroRepair";
import * as entries from "./entries";
import * as lists from "./lists";
import { setPin } from "./pins";
import {
  addWaitingNotes,
  forgetResetChoices,
  getProtections,
  getWaitingNotes,
  takeOverSavingChoices,
} from "./protections";
import { getCachedConversationById, getConversationsbyId } from "./read";
import * as settings from "./settings";
import * as unread from "./unread";
import * as write from "./write";

/**
 * `getDeleteSpamChatIds` builds on this one inside its own module; only the wrapper goes on.
 */
const { chatsMissingFrom, ...listOperations } = lists;
const { HAS_UNREAD, HAS_UNDELIVERED, countUnreadMessages, ...counts } = unread;

/**
 * Where two spreads share a name, the later one wins. `updateConversationCountToZero` is reachable
 * under that name and as `clearConversationCount`.
 */
export const conversationOperations = {
  ...chatList,
  ...counts,
  ...entries,
  ...listOperations,
  ...settings,
  ...write,
  clearConversationCount: unread.updateConversationCountToZero,
  addWaitingNotes,
  forgetResetChoices,
  getAllConversationsWithDotZero,
  getProtections,
  getWaitingNotes,
  getCachedConversationById,
  getConversationsbyId,
  noteChatChange,
  setPin,
  takeOverSavingChoices,
};
