/**
 * Holds the texts of a chat: moving to new messages, failures to send or store, and limits on
 * writing. Where {0} stands, the other side's name belongs, so a translation must keep it.
 */
export const chat = {
  CHAT_MESSAGES_WITH: "Messages with {0}",
  CLEAR_NOTIFICATION_MESSAGES: "Clear notices",
  FAILED_TO_RESEND: "Couldn’t send it again. Try once more in a moment.",
  GO_TO_NEWEST_MESSAGE: "Go to the newest message",
  GO_TO_NEW_MESSAGES: "Go to new messages",
  MESSAGE_KIND_UNAVAILABLE: "This kind of message can’t be shown yet.",
  MESSAGE_NOT_STORED: "Couldn’t save your message. Free some space and try again.",
  NOT_ACCEPTING_MESSAGES: "{0} isn’t taking messages.",
  SAVED: "Saved",
  YOU_CAN_ONLY_SEND: "You can write again once {0} accepts your request.",
} as const;
