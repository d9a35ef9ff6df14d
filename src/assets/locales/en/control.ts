/**
 * Wording for yes/no prompts, blocking and contact alerts, looked up by key. Numbered placeholders
 * need not follow reading order: HAS_DELETED_THEIR_CHATS prints {1} before {0}, so filling 0 with
 * "123" and 1 with "Ann" reads "Ann (…123) has erased your chat."
 */
export const control = {
  YES: "Yes",
  NO: "No",
  BLOCK: "Block",
  ARE_YOU_SURE_YOU_WANT_TO_BLOCK_THIS_USER: "Block {0}?",
  ARE_YOU_SURE_YOU_WANT_TO_UNBLOCK: "Unblock {0}?",
  ALERT_USER_BLOCKED_SUCCESS: "Blocked. They can no longer message or call you.",
  FRIEND_ALREADY_IN_BLOCKED_LIST: "You’ve blocked this person. Unblock them first.",
  ALERT18: "This person is already in your contacts.",
  SOMETHING_WENT_WRONG: "That didn’t work. Try again.",
  HAS_DELETED_THEIR_CHATS: "{1} (…{0}) has erased your chat.",
} as const;
