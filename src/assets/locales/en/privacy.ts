/**
 * Wording for searching in a chat, disappearing messages, the offline lock and chats locked after
 * a screenshot. MATCHES takes the position first and the total second: 2 and 5 give "Match 2 of
 * 5". The lock has two sides: CONV_BLOCKED_DESC addresses whoever took the screenshot and can ask
 * to unlock, CONV_BLOCKED_BY_SS_DESC the other person, who can grant it.
 */
export const privacy = {
  CHAT_OPTIONS: "Chat options",

  MATCHES: "Match {0} of {1}",
  OLDER_MATCH: "Older match",
  NEWER_MATCH: "Newer match",

  SET_DISAPPEARING_MSG_TIMER: "How long should messages stay once seen?",
  TURN_OFF: "Turn off",

  OFFLINE_LOCK_FIVE: "It holds for both of you, and you both see a notice when it changes.",
  HAS_ENABLED_OFFLINE_LOCK: "{0} has enabled offline lock.",
  YOU_HAVE_ENABLED_OFFLINE_LOCK: "You have enabled offline lock.",

  CONV_BLOCKED_TITLE: "Chat locked",
  CONV_BLOCKED_DESC: "This chat was locked because you took a screenshot.",
  CONV_BLOCKED_BY_SS_DESC: "They took a screenshot, so they can’t read or write here for now.",
  ONLY_WORD: "Only {0} can unlock it",
  REQUEST_TO_UNBLOCK: "Ask to unlock",
  UNBLOCK_REQUEST_SENT: "Request sent",
  USER_REQUESTED_TO_UNBLOCK: "{0} asked you to unlock this chat",
  UNBLOCK_CONVERSATION: "Unlock chat",
} as const;
