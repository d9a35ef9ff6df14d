/*
 * Gathers the chat lock, policy and protection functions into one object, and leaves four helpers
 * out of it.
 */
import * as chatLocks from "../conversations/chatLocks";
import * as protection from "./protection";
import * as settings from "./settings";

const { applyPendingChatLocks, overlay, ...locks } = chatLocks;
const { readBlockUponNumbers, readPolicy, ...policy } = settings;

export const screenshotOperations = { ...locks, ...policy, ...protection };
