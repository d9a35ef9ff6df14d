/** The home screen's panels, notices and tours. */
export const homeExtras = {
  SIGNED_IN_AS: "Logged in as",
  NEW_CALL: "New call",
  CREATE_NEW_GROUP: "New group",

  RESTORING_MEDIA_FROM_BACKUP: "Restoring media from your backup",
  BACKUP_WAITS: "Your old chats are still in your backup, and nothing new is backed up.",
  SLOW_NOTIFICATION: "Slow notifications",
  SLOW_NOTIFICATION_TEXT1: "Notifications may come late in your region",
  SLOW_NOTIFICATION_TEXT2: "For help, open the notification settings and choose “{0}”.",
  SLOW_NOTIFICATION_TEXT3: "Yarvo then looks for messages by itself while it stays open.",
  SLOW_NOTIFICATION_TEXT4: "Open settings",

  WHATS_NEW_YARVO: "What’s new in Yarvo",
  DISCOVER_NEW_FEATURES: "Four things worth a look",
  NEW_THEME: "A new look",
  YARVO_APP_VIBRANT_THEME: "Midnight ink or white paper, finely engraved.",
  MESSAGE_STATUS: "Message status",
  SENDING_SENT_DELIVERED: "See whether a message is on its way, sent or delivered.",
  CALLING_INTERFACE: "Calls",
  ENHANCED_CALLING_EXPERIENCE: "Call anyone in your contacts, with voice or video.",
  ENHANCED_CHAT_PRIVACY: "Let messages disappear, or keep a chat closed on a phone that’s offline.",
  EXPLORE: "Explore",

  TOUR_QUON: "Nine digits are enough",
  TOUR_QUON_TEXT: "Give a friend your Quon, or add theirs. No phone number changes hands.",
  TOUR_MESSAGES: "Say it, then let it go",
  TOUR_MESSAGES_TEXT:
    "One-to-one messages are end-to-end encrypted. Edit them, erase them or let them disappear.",
  STORAGE_MAY_BE_CLEARED: "This browser may clear your chats if space runs low.",
  INSTALLING_KEEPS_STORAGE: "Installing Yarvo from its menu usually prevents that.",
  HIDE_THIS_NOTE: "Hide this note",
  TOUR_PIN: "Behind your PIN",
  TOUR_PIN_TEXT: "Your chats are stored encrypted on this phone, and your PIN locks the app.",
} as const;
