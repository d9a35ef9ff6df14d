/**
 * Holds the texts for setting up, running, switching and ending a backup, for its recovery phrase,
 * for an older kind of backup and for restoring. Numbers in braces are places to fill: with 3 and
 * 10, "Uploading file {0} of {1}" reads "Uploading file 3 of 10". A translation must keep these
 * places. The tries left are filled in, but "twelve" is written out in several texts, so another
 * phrase length means changing each of them. Many texts promise what happens to a user's data,
 * such as what is deleted or left out, and must change together with that behaviour.
 */
export const backup = {
  BACKUP_GETSTARTED_TITLE: "Keep your chats safe",
  BACKUP_GETSTARTED_SUBTITLE: "Encrypted on this phone, before anything leaves it",
  BACKUP_GETSTARTED_DESC1:
    "A backup keeps your chats, groups and calls. If this phone is lost, the next one brings them back.",
  BACKUP_GETSTARTED_DESC2:
    "Two things open it: your PIN, and twelve words that only you know. Write the words down.",
  BACKUP_GETSTARTED_DESC3:
    "Photos, videos and files are left out until you include them. Disappearing messages and what can be viewed only once are never backed up.",
  BACKUP_GETSTARTED_BUTTON: "Get started",

  BACKUP_DESTINATION_CLOUD: "Back up my chats",
  BACKUP_DESTINATION_CLOUD_DESC: "On the server, encrypted with your own key.",
  BACKUP_INCLUDE_MEDIA: "Include photos, videos and files",
  BACKUP_INCLUDE_MEDIA_DESC: "They go up one by one while Yarvo is open.",
  BACKUP_USE_CELLULAR: "Use mobile data",
  BACKUP_MEDIA_NETWORK_DESC: "Otherwise photos, videos and files wait for Wi‑Fi.",
  BACKUP_LINE_UNKNOWN:
    "This browser can’t tell Wi‑Fi from mobile data, so photos, videos and files go up over either.",
  BACKUP_VEMMO_ACCOUNT_WARNING:
    "Vemmo is missing, or another account is logged in there. Your backup can’t be handed over.",
  BACKUP_AUTOMATIC: "Back up automatically",
  BACKUP_FREQUENCY_TEST: "For tests",
  BACKUP_FREQUENCY_DAILY: "Every day",
  BACKUP_FREQUENCY_WEEKLY: "Every week",
  BACKUP_FREQUENCY_MONTHLY: "Every month",
  BACKUP_WHILE_OPEN: "Backups are made while Yarvo is open.",

  BACKUP_NOW: "Back up now",
  BACKUP_RUNNING: "Backing up…",
  BACKUP_STEP_DATABASE: "Packing your chats…",
  BACKUP_STEP_UPLOADING: "Uploading…",
  BACKUP_UPLOADING_MEDIA: "Uploading file {0} of {1}",
  BACKUP_PREPARING: "Getting ready…",
  BACKUP_IN_PROGRESS: "You can go on using Yarvo.",
  BACKUP_LAST_RUN: "Last backup",
  BACKUP_NEVER_RUN: "Nothing is backed up yet.",
  BACKUP_NOTHING_YET: "There is nothing to back up yet.",
  BACKUP_HELD_EMPTY:
    "This phone holds far less than your last backup, so that one was kept. Restore it first, or try again tomorrow.",
  BACKUP_NO_SPACE: "There is no room for the backup on this phone. Free some space and try again.",
  BACKUP_SERVER_FULL:
    "Your room on the server is full, so not everything is backed up. Leave out photos and videos, or ask whoever runs the server for more.",
  BACKUP_MAKE_ROOM:
    "Photos, videos and files are deleted from your backup now, to make room for your chats. If this phone is lost, they are lost with it.",
  BACKUP_FIRST_FAILED: "The backup didn’t work. Check your connection and try again.",
  BACKUP_FAILED_TRY_AGAIN:
    "The backup didn’t work. Your last one is unchanged. Check your connection and try again.",
  BACKUP_VEMMO_NOT_INSTALLED_LOCAL: "Vemmo isn’t installed on this phone.",
  BACKUP_VEMMO_WRONG_ACCOUNT: "Another account is logged in to Vemmo.",

  BACKUP_KEY_FAILED: "The backup couldn’t be set up. Check your connection and try again.",
  BACKUP_SWITCH_BUSY: "A backup or a restore is still running. Try again when it has finished.",
  BACKUP_SWITCH_FROM_LOCAL:
    "Your backup moves from Vemmo to the server. The copy in Vemmo is deleted.",
  BACKUP_SWITCH_NEEDS_VEMMO: "Vemmo didn’t delete its copy. Open Vemmo, then try again.",
  BACKUP_DISABLE_TITLE: "Turn backup off?",
  BACKUP_DISABLE_WARNING:
    "Your backup is deleted from the server. If this phone is lost, your chats are lost with it.",
  BACKUP_DISABLE_FILES_OWED:
    "Photos, videos and files that haven’t come back to this phone yet are lost.",
  BACKUP_NOTIFICATION_TITLE: "Backing up",
  BACKUP_NOTIFICATION_TEXT: "Your chats are being backed up.",

  BACKUP_RECOVERY_PHRASE: "Recovery phrase",
  BACKUP_PHRASE_SETUP_HEADER: "Recovery phrase",
  BACKUP_PHRASE_GENERATING: "Choosing your words…",
  BACKUP_PHRASE_CREATE_TITLE: "Your twelve words",
  BACKUP_PHRASE_SUBTITLE: "They open your backup when your PIN can’t.",
  BACKUP_PHRASE_NOT_ACCOUNT:
    "The words don’t open your account. If you forget your PIN, you need account recovery too.",
  BACKUP_PHRASE_WARNING:
    "Whoever has these words and your account can read your backup. Nobody can tell you them again.",
  BACKUP_PHRASE_12_WORDS: "In this order",
  BACKUP_PHRASE_COPY: "Copy",
  BACKUP_PHRASE_COPIED: "The words are copied. Paste them somewhere safe.",
  BACKUP_PHRASE_SAVE_GALLERY: "Save picture",
  BACKUP_PHRASE_SAVE_FILES: "Save text",
  BACKUP_PHRASE_SAVE_VEMMO: "Save to Vemmo",
  BACKUP_PHRASE_CONTINUE_BUTTON: "Continue",
  BACKUP_PHRASE_IMPORTANT_TITLE: "Have you kept the words?",
  BACKUP_PHRASE_IMPORTANT_BODY: "You type them next. After that they are never shown again.",
  BACKUP_PHRASE_FAILED: "The words couldn’t be chosen. Check your connection and try again.",
  BACKUP_PHRASE_VERIFY_HEADER: "Check your phrase",
  BACKUP_PHRASE_VERIFY_TITLE: "Type your twelve words",
  BACKUP_PHRASE_VERIFY_SUBTITLE: "So that you know you have them.",
  BACKUP_PHRASE_VERIFY_WARNING: "Without them, a forgotten PIN means a lost backup.",
  BACKUP_PHRASE_TYPE_LABEL: "Your words",
  BACKUP_PHRASE_INPUT_HINT: "Twelve words, with spaces between them",
  BACKUP_PHRASE_VERIFY_BUTTON: "Turn backup on",
  BACKUP_PHRASE_MISMATCH: "These aren’t the words you were shown. Check them and try again.",
  BACKUP_PHRASE_SETUP_DONE: "Your recovery phrase is set up.",
  BACKUP_PHRASE_RECOVER_TITLE: "Open your backup",
  BACKUP_PHRASE_RECOVER_SUBTITLE:
    "Your PIN doesn’t open the backup of this account. Type the twelve words that you kept. Or log in on your old phone, then here again.",
  BACKUP_PHRASE_RECOVER_BUTTON: "Open",
  BACKUP_PHRASE_RECOVERING: "Opening…",
  BACKUP_PHRASE_RECOVER_DONE: "Your backup is open on this phone.",
  BACKUP_PHRASE_RECOVER_RETRY: "These words don’t open your backup. Tries left: {0}.",
  BACKUP_PHRASE_RECOVER_KEPT:
    "These words don’t open your backup. It stays where it is: look for the right ones, and try again.",
  BACKUP_PHRASE_RECOVER_RESET_TITLE: "Start a new backup?",
  BACKUP_PHRASE_RECOVER_EXHAUSTED:
    "{0} tries didn’t open your backup. You can set up a new phrase. What was backed up before can then never be read again.",
  BACKUP_PHRASE_RESET: "New phrase",

  BACKUP_DB: "Older backup",
  BACKUP_DB_FIGURES: "On this phone",
  BACKUP_DB_SET_PASSWORD: "Set its password",
  BACKUP_DB_PASSWORD_NOTE:
    "Remembers the password of this account’s older backup on this phone. Nothing is uploaded: new backups are made under Settings, Backup.",
  BACKUP_DB_PASSWORD_SAVED: "The password is saved on this phone.",
  BACKUP_DB_CONVERSATIONS: "Total Conversation",
  BACKUP_DB_MESSAGES: "Total Messages",
  BACKUP_DB_MEDIA: "Total Media",
  BACKUP_DB_FRIENDS: "Total Friends",
  BACKUP_DB_MEDIA_SIZE: "Total Media Size",
  BACKUP_DB_SIZE: "DB Size",
  BACKUP_DB_RESTORE: "Restore Backup",
  BACKUP_DB_PROMPT: "Enter Password",
  BACKUP_DB_PROMPT_RESTORE: "Please enter your password.",
  BACKUP_DB_PROMPT_BACKUP: "Please enter and confirm your password.",
  BACKUP_DB_CONFIRM_PASSWORD: "Confirm Password",
  BACKUP_DB_ERROR: "Error",
  BACKUP_DB_EMPTY: "Enter both fields",
  BACKUP_DB_DIFFERENT: "Passwords do not match",
  BACKUP_DB_FILES_MISSING:
    "Your chats are back. Files that couldn’t be fetched: {0}. Restore again to try them once more.",

  RESTORE_BACKUP: "Restore your chats",
  RESTORE_BACKUP_OTHER_DEVICE: "There is a backup from your other phone.",
  RESTORE_BACKUP_FOUND: "There is a backup of this account.",
  RESTORE_BACKUP_FROM_DEVICE_ON: "{0}, {1}",
  RESTORE_BACKUP_LAST_ON: "Made on {0}",
  RESTORE: "Restore",
  RESTORE_LATER:
    "You can also do this later, in the settings. Until then, nothing new is backed up.",
  RESTORE_STEP_DOWNLOADING: "Fetching your backup…",
  RESTORING_MESSAGES: "Bringing your messages back…",
  RESTORING_MEDIA: "Bringing your files back:",
  RESTORE_LINK_QUESTION:
    "Bring back the chats from the backup on this phone? Messages that you have deleted since can return.",
  RESTORE_DELETE_BACKUP: "Delete the backup",
  RESTORE_SKIP_WARNING: "The backup will be deleted. The old chats can’t be brought back.",
  RESTORE_SKIPPED_WITHOUT_KEY:
    "Backup is off. To turn it on again, this phone needs twelve new words.",
  RESTORE_SKIPPING: "Deleting the backup…",
  RESTORE_COMPLETE: "Your chats are back.",
  RESTORED_ON_PHONE_ALONE:
    "Your old chats are back on this phone, but not on your linked devices. To have them there too, remove those devices and link them again.",
  RESTORE_FAILED: "Your backup couldn’t be restored. It is still there: try again.",
  RESTORE_NOTHING_FOUND: "There is no backup of this account.",
};
