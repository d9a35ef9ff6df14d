/**
 * Covers video tutorials, news about features, the theme and diagnostics. The debug log texts make
 * promises that the logging code has to match: no messages, PINs or keys in a log, deletion from
 * the phone after 12 hours, and up to 30 days on the server. Those periods are written into
 * DEBUG_LOGS_THREE without a placeholder, so a changed retention time needs a changed sentence.
 * Clearing and deleting are separate actions with their own question, success and failure texts:
 * clearing removes the data from a file, deleting removes the file itself. DB_MODE_KEPT takes the
 * name of the mode as {0}.
 */
export const help = {
  // Tutorials
  TUTORIAL_SECTION: "Short videos about what Yarvo can do.",
  BASIC_FEATURES: "Basics",
  BASIC_FEATURES_DESCRIPTION: "Your Quon, your PIN and your first chat",
  CHATS: "Chats",
  CHATS_DESCRIPTION: "Writing, photos, voice notes and more",
  CALLING: "Calls",
  CALLING_DESCRIPTION: "Voice and video",
  SETTINGS_DESCRIPTION: "Make Yarvo yours",
  PRIVACY_DESCRIPTION: "Locks, timers and who can reach you",
  NO_TUTORIALS: "There are no videos here yet",
  TUTORIAL_NOT_LOADED: "This video couldn’t be loaded. Check your connection and open it again.",

  // What is new
  NEW_THEME_TEXT: "Dark or light, with a picture or a colour for each chat.",
  MESSAGE_STATUS_TEXT: "Small marks show when a message was sent and when it arrived.",
  CALLING_INTERFACE_TEXT: "Go on writing while you talk: the call stays at the top.",
  CHAT_PRIVACY_WHATS_NEW: "Decide what friends see: your Quon, when you’re online, and more.",

  // The theme
  THEME: "Theme",
  APPEARANCE: "Appearance",
  CHANGE_THEME_TEXT: "Yarvo starts again in the theme you choose.",

  // Diagnostics
  PING: "Ping",
  PING_MESSAGES_SERVER: "Messages Server Ping",
  PING_CALLING_SERVER: "Calling Server Ping",
  PING_CONNECTING: "connecting...",
  PING_FAILED: "Failed",
  PING_ENDED: "Ping test ended",
  ENABLE_DEBUG_LOGS: "Write debug logs",
  DEBUG_LOG_FILES: "Log files",
  DEBUG_LOGS_ONE:
    "Logs help us find out why something doesn’t work. They say what Yarvo did and when, and hold no messages, PINs or keys.",
  DEBUG_LOGS_TWO: "How to help",
  DEBUG_LOGS_THREE:
    "Turn them on, do again what went wrong, then open the log files and send us the newest. They’re deleted from this phone after 12 hours. A log that you send shows who wrote and when, and the server keeps it for up to 30 days.",
  NO_DEBUG_LOGS: "Nothing has been logged yet",
  SUBMIT_TO_YARVO: "Send to Yarvo",
  DEBUG_LOGS_SUBMITTED: "Debug Logs Submitted to Yarvo successfully.",
  CLEAR_LOGS: "Clear",
  CLEAR_LOGS_ALERT: "Clear this log?",
  LOG_CLEARED: "Data removed from file.",
  LOG_NOT_CLEARED: "Failed to remove data from file.",
  DELETE_LOGS: "Delete",
  DELETE_LOG_FILE_ALERT: "Delete this log?",
  LOG_DELETED: "File deleted successfully.",
  LOG_NOT_DELETED: "Failed to delete file.",
  DB_MODES: "DB MODES",
  DB_MODE_KEPT: "The database stays in {0}, the one mode that is safe on this phone.",
} as const;
