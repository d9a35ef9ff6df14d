/**
 * Common wording for dates, links, sharing, message actions, attachments and device limits. FOR_ME
 * means the user took the screenshot, FOR_OTHER that the contact did; the PROMPT forms add what to
 * do next. Counts stand in brackets or after a colon, so 1 and 12 both read correctly without
 * plural forms. SHARE_URL_TEXT and GROUP_LINK_INVITE_TEXT end in a colon because the link follows
 * them. JUST_NOW is lower case to fit inside a sentence, such as "Active {0}" in linking.
 * BIOMETRIC_NOT_ENROLLED can take the FACE_ID or TOUCH_ID label: "Face unlock isn’t set up on this
 * phone."
 */
export const services = {
  TODAY: "Today",
  YESTERDAY: "Yesterday",
  JUST_NOW: "just now",
  SUNDAY: "Sunday",
  MONDAY: "Monday",
  TUESDAY: "Tuesday",
  WEDNESDAY: "Wednesday",
  THURSDAY: "Thursday",
  FRIDAY: "Friday",
  SATURDAY: "Saturday",

  NOT_NOW: "Not now",
  NOT_AVAILABLE_HERE: "That isn’t available in this version of Yarvo.",

  USER_MESSAGE_PRIVACY_ONLY_FRIENDS: "This person takes messages only from their contacts.",
  OPEN_CHAT: "Open chat",
  ALERT8: "Quon {0} has blocked you.",
  ALERT_BLOCKED_BY_ME: "You’ve blocked this person. Unblock them first.",
  CALL_BLOCKED_ON_SS_FOR_ME: "You can’t call: the chat was locked when you took a screenshot.",
  CALL_BLOCKED_ON_SS_FOR_OTHER: "You can’t call: the chat was locked when they took a screenshot.",
  CALL_BLOCKED_ON_SS_FOR_ME_PROMPT:
    "The chat was locked when you took a screenshot. Open it to ask to be let back in.",
  CALL_BLOCKED_ON_SS_FOR_OTHER_PROMPT:
    "The chat was locked when they took a screenshot. Open it to let them back in.",

  ALERT13: "You can’t use this link. It may be your own.",
  ALERT17: "The account behind this link no longer exists.",
  LINK_ALREADY_USED:
    "Please click the link sent again sent by your friend to add them in your contacts",
  LINK_EXPIRED: "This link is no longer valid.",
  LINK_CANNOT_BE_OPENED: "This link isn’t a web address, so it wasn’t opened.",
  GROUP_LIMIT_REACHED: "There’s no room left in “{0}”.",
  GROUP_LINK_UNAVAILABLE: "This group has no link to share.",
  SHARE_URL_TEXT: "Let’s talk privately on Yarvo. Open this link to add me:",
  GROUP_LINK_INVITE_TEXT: "Join {0} on Yarvo:",
  VEMMO_MEDIA_SHARE_LOGIN_PROMPT:
    "You’re logged in as {0} ({1}), but these files are meant for {2}. Change account?",
  SHARED_IN_LOST:
    "Couldn’t take in what you shared. Free some space on this phone, then share it again.",
  FILE_SHOULD_BE_LESS_SIZE: "A file can be {0} MB at most.",
  SAVED_TO: "Saved to {0}",
  DOWNLOADS: "Downloads",

  COPY: "Copy",
  REPLY: "Reply",
  FORWARD: "Forward",
  EDIT: "Edit",
  TRANSLATE: "Translate",
  MESSAGE_INFO: "Message info",
  ERASE: "Erase",
  REPORT: "Report",
  MORE: "More",
  ASK_ERASE_MESSAGE: "Erase this message? It can’t be brought back.",
  ASK_ERASE_MESSAGES: "Erase the selected messages ({0})? They can’t be brought back.",
  ASK_ERASE_MEDIA: "Erase the selected photos and videos ({0})? They can’t be brought back.",
  ASK_ERASE_CHAT: "Erase the chat “{0}”?",
  ASK_ERASE_CHATS: "Erase the selected chats ({0})? They can’t be brought back.",
  ERASE_FOR_ME: "Erase for me",
  ERASE_FOR_EVERYONE: "Erase for everyone",
  ALERT_DELETE_ALL_MESSAGES_EVERYWHERE:
    "Erase all messages in this group for everyone? They can’t be brought back.",
  ALERT_DELETE_ALL_MESSAGES_LOCAL:
    "Erase all messages in this group from your devices? They can’t be brought back.",

  CAMERA_OPTION: "Camera",
  IMAGES_OPTION: "Photos",
  VIDEOS_OPTION: "Videos",
  CONTACT_OPTION: "Contact",
  DOCUMENT_OPTION: "Document",
  STICKERS_OPTION: "Stickers",
  VOICE_NOTE: "Voice note",
  VIDEO_NOTE: "Video note",
  FADE_MODE: "Disappearing",

  YOU_HAVE_ONE_ATTEMPT_LEFT: "Tries left before you can’t search for a while: {0}",
  PASS_STRENGTH_PROMPT: "Use at least 8 characters, with a letter and a digit or symbol.",

  ALERT20: "Yarvo needs to restart to apply this change.",
  ALERT21: "Restart",
  CANNOT_CHANGE_THEME: "End the call first, then change the theme.",
  CANNOT_UPDATE_DURING_CALL: "End the call first, then update Yarvo.",
  CAMERA_NOT_ALLOWED: "Yarvo isn’t allowed to use the camera.",
  FACE_ID: "Face unlock",
  TOUCH_ID: "Fingerprint unlock",
  BIOMETRIC_NOT_ENROLLED:
    "{0} isn’t set up on this phone. Set it up in the phone’s settings first.",
} as const;
