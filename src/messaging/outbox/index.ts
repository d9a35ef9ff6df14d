/*
 * Merges the outbox's operations into one object, where a later spread would win over an equal
 * name.
 */
import * as conversations from "./conversations";
import {
  addUserPrivacyToSpecificFriend,
  ensureConversation,
  ensureLocalConversation,
  recheckConversation,
} from "./establish";
import * as pending from "./pending";
import * as push from "./push";

/**
 * Keeps `sendRows` out of the object spread below.
 */
const { sendRows, ...pendingOperations } = pending;

export const outboxOperations = {
  addUserPrivacyToSpecificFriend,
  ensureConversation,
  ensureLocalConversation,
  recheckConversation,
  ...conversations,
  ...pendingOperations,
  ...push,
};
