/**
 * Holds the English wording for the settings on privacy, PINs, biometrics and timed erasing, as
 * plain strings under fixed keys. Numbered marks such as {0} stand where a value goes;
 * TURN_OFF_METHOD_FOR takes two, the method as {0} and what it was used for as {1}, so a rewording
 * has to keep both. The 30 days in SELF_DESTRUCT_WARNING_FIVE are written out, so another starting
 * time needs this text changed too. Keys that end in -1 or -2 are quoted because a hyphen can't
 * stand in a bare property name, and they are read with brackets. The second half of
 * REVERSE_PIN_ALERT_2 is in the signin texts.
 */
export const settingPages = {
  PRIVACY_UPDATED: "Saved",
  WARNING: "Please note",
  CONFIRMATION: "Before you turn it on",

  // What others learn
  HIDE_QUON: "Hide my Quon",
  HIDE_QUON_DESCRIPTION: "Friends see your name, but not your Quon beside it. Calls still show it.",
  HIDE_DELIVERY_STATUS: "Hide delivery",
  HIDE_DELIVERY_STATUS_DESCRIPTION: "Friends don’t see when their messages have reached you.",
  HIDE_ONLINE_LAST_SEEN: "Hide online and last seen",
  HIDE_ONLINE_LAST_SEEN_DESCRIPTION: "Nobody sees whether you’re online, or when you last were.",
  HIDE_NAEM_IN_NOTIFICATION: "Hide my name in notifications",
  HIDE_NAEM_IN_NOTIFICATION_DESCRIPTION:
    "Notifications don’t tell your friends that it’s you who writes or calls.",

  // Who may get in touch
  EVERYBODY: "Everyone",
  WHOEVER_ASKS_FIRST: "Others must ask first",
  MY_CONTACTS: "My contacts",
  NOBODY: "Nobody",
  WHO_MAY_CALL: "Call me",
  WHO_MAY_VIDEO_CALL: "Video call me",
  WHO_MAY_WRITE: "Write to me",
  WHO_MAY_SEND_VOICE: "Send voice notes",
  WHO_MAY_INVITE: "Invite me to groups",
  WHO_MAY_EXPLAINED: "This holds on all your devices. Blocked people never get through.",

  PASSWORD_REQUIRED_TO_UNLOCK: "Ask for my password",
  REQUIRE_PASSWORD_DESCRIPTION: "When Yarvo opens, it asks for your account’s password too.",

  UNLOCK: "Unlock",
  UNLOCK_NAMED: "Unlock the chat with {0}",
  NO_OFFLINE_LOCKED_CONVERSATIONS_YET: "You haven’t locked any chat",

  // The reverse PIN
  REVERSE_PIN_ERASE_FEATURE: "Enter your PIN backwards, and your chats are gone.",
  REVERSE_PIN_TEXT1:
    "For the moment when someone makes you open Yarvo: the reverse PIN opens it with nothing in it.",
  REVERSE_PIN_USAGE: "How it works",
  REVERSE_PIN_TEXT2:
    "If your PIN is 1234, the reverse PIN is 4321. It erases all chats and calls on your devices and the chats your friends have with you, and takes you out of your groups.",
  REVERSE_PIN_TEXT3:
    "Nothing of it can be brought back. Your account and your contacts stay, and your PIN opens Yarvo as before.",
  REVERSE_PIN_WARNING: "This erases everything",
  "REVERSE_PIN_ALERT_1_TEXT-1":
    "Once the reverse PIN is on, your PIN entered backwards erases all your chats and calls.",
  "REVERSE_PIN_ALERT_1_TEXT-2": "It does so at once, and asks nothing.",
  "REVERSE_PIN_ALERT_2_TEXT-1":
    "Chats and calls that the reverse PIN has erased are gone for good.",
  REVERSE_PIN_ALERT2: "Turn the reverse PIN off? It will count as a wrong PIN.",
  REVERSE_PIN_NEEDS_OTHER_PIN:
    "Reverse Pin cannot be enabled on a PIN that is the same in the reverse order (i.e. 1221), Please select another PIN.",
  PLEASE_ENABLE_YOUR_PIN_FIRST: "Set a {0}-digit PIN on this phone first.",

  // Hiding chats offline
  WHAT_IS_REMOTE_WIPEOUT: "What it does",
  STEALTH_WIPEOUT_DESCRIPTION_ONE:
    "While this phone can’t reach our server, Yarvo shows “No connection” in place of your chats.",
  STEALTH_WIPEOUT_DESCRIPTION_TWO:
    "So nobody reads on by going offline after you’ve erased something from another device.",
  STEALTH_WIPEOUT_ENABLE_PROMPT: "Yarvo will open only while it’s online. Turn it on?",
  STEALTH_WIPEOUT_DISABLE_PROMPT: "Your chats will open without a connection again.",

  // Biometrics
  BIOMETRICS_LEAD: "Let this phone recognise you.",
  APP_UNLOCK: "Opening Yarvo",
  APP_UNLOCK_TEXT: "Asks for it before your PIN, for every account on this phone.",
  APP_LOGIN: "Logging in",
  APP_LOGIN_TEXT: "Logs you in to accounts that this phone remembers.",
  TURN_OFF_METHOD: "Turn off {0}?",
  TURN_OFF_METHOD_FOR: "{0} will no longer be used for: {1}",

  // What is erased by time
  PURGE_MESSAGE_DESC:
    "Erases old messages from this phone each time Yarvo starts. Your next backup won’t have them either. Notes to yourself stay. Each linked device does the same.",
  OLDER_THAN_N_DAYS: "Older than {0} days",
  SELF_DESTRUCT_DESCRIPTION:
    "Erases this account’s chats, contacts and calls from this phone when you haven’t opened the account for as long as you choose. Its backup goes too. Each linked device does the same. When your phone does, it all goes from your linked devices too, even if you use them every day.",
  SELF_DESTRUCT_WARNING: "This erases everything",
  SELF_DESTRUCT_WARNING_ONE:
    "If you don’t open this account on your phone in time, your chats, contacts and calls go, from your linked devices too.",
  SELF_DESTRUCT_WARNING_TWO: "It happens the next time Yarvo starts, and asks nothing.",
  SELF_DESTRUCT_WARNING_THREE: "Your backup goes too, so nothing can be brought back.",
  SELF_DESTRUCT_WARNING_FOUR: "You’ll be logged out, and can log in again with your Quon and PIN.",
  SELF_DESTRUCT_WARNING_FIVE: "The time starts at 30 days, and you can change it.",
} as const;
