import { assured, chosen, ofAccount, ofChat, ofFriend, plain } from "./declare";
import { devicePrefs } from "./devicePrefs";
import { datedRecord, decimal, flag, integer, mark, record, recordOrNull, text } from "./shapes";

/** What is yet to be sent. An erasure of the chat spares what is newer, by the clock that stamps it. */
const unsent = datedRecord(() => Date.now() + devicePrefs.timeOffsetInMiliSeconds.get());

/**
 * Somebody's words that wait in a chat. Each lies alone (`shelves.ts`), and all but an edit go with what is erased there
 * (`core/chats/drafts.ts`).
 */
export const chatWords = {
  draft: ofChat("draft_{chat}_{account}", chosen(unsent)),
  /** What was written so far in an edit, beside the draft that lies under it. */
  edit: ofChat("edit_{chat}_{account}", chosen(record)),
  /** Where the release before kept what was written under photos. */
  caption: ofChat("caption_{chat}_{account}", plain(unsent)),
  /** The texts whose messages are being stored, and what is written under photos or a video in their preview. */
  sentTexts: ofChat("sentTexts_{chat}_{account}", plain(unsent)),
  voiceDraft: ofChat("voiceDraft_{chat}_{account}", chosen(unsent)),
};

/** What goes with an account, with one of its friends or with one of its chats. */
export const accountPrefs = {
  // Settings
  /** Seconds; empty for never. */
  PURGE_MESSAGE_ID: ofAccount("PURGE_MESSAGE_ID_{account}", plain(text()), "itself"),
  SELF_DESTRUCTION_ID: ofAccount("SELF_DESTRUCTION_ID_{account}", plain(text()), "itself"),
  SELF_DESTRUCTION_TIME: ofAccount(
    "SELF_DESTRUCTION_TIME_{account}",
    assured(decimal(Number.POSITIVE_INFINITY)),
  ),
  /** The window in which the PIN is not asked for. */
  pinDisabled: ofAccount("pinDisabled_{account}", assured(record), "itself"),
  DONT_ASK_PIN: ofAccount("DONT_ASK_PIN_{account}", chosen(flag(true), assured)),
  /** For how many hours. */
  DONT_ASK_HOURS: ofAccount("DONT_ASK_HOURS_{account}", chosen(integer(12), assured)),
  /** The last change of the PIN on another device of which the server has told. */
  PIN_CHANGED_ELSEWHERE: ofAccount("PIN_CHANGED_ELSEWHERE_{account}", plain(record), "itself"),
  /** The last of them of which the lock no longer tells, since a decoy was typed. */
  PIN_CHANGE_UNTOLD: ofAccount("PIN_CHANGE_UNTOLD_{account}", assured(decimal()), "itself"),
  /** A decoy was typed where only the server can tell the PIN. Whoever looks on takes it for that. */
  DECOY_TAKEN_FOR_PIN: ofAccount("DECOY_TAKEN_FOR_PIN_{account}", assured(mark()), "itself"),
  enableDebugLogs: ofAccount("{account}_enableDebugLogs", chosen(flag())),
  /** The `soundID` of the message tone. */
  ANDROID_NOTIFICATION_SOUND: ofAccount(
    "ANDROID_NOTIFICATION_SOUND_{account}",
    plain(text()),
    "itself",
  ),
  ownCallSound: ofAccount("{account}_CALL_SOUND", chosen(text()), "itself"),

  // The looks of all chats that have none of their own
  /** The JSON of a wallpaper, or "default". */
  globalWallpaper: ofAccount("globalWallpaper_{account}", plain(text()), "people"),
  globalChatColors: ofAccount("globalChatColors_{account}", plain(text()), "itself"),

  // Work that is owed, or has been done
  /** When the server last had no room for the files of these messages. */
  REFUSED_UPLOADS: ofAccount("REFUSED_UPLOADS_{account}", plain(record), "history"),
  /** Protections that hold here and that the server hasn't been told of. */
  UNSENT_PROTECTIONS: ofAccount("UNSENT_PROTECTIONS_{account}", plain(record), "itself"),
  /** When each of them was chosen. */
  PROTECTIONS_CHOSEN_AT: ofAccount("PROTECTIONS_CHOSEN_AT_{account}", plain(record), "itself"),
  /** When this device last told the server of each of its screenshot settings. */
  SCREENSHOT_SETTINGS_SENT: ofAccount(
    "SCREENSHOT_SETTINGS_SENT_{account}",
    plain(record),
    "itself",
  ),
  /** The account has signed in, and the server has yet to tell it what it doesn't know. */
  isFirstTimeLogin: ofAccount("isFirstTimeLogin_{account}", plain(mark())),
  /** The account has signed in, and the server has yet to say on which other devices it is. */
  DEVICES_UNKNOWN: ofAccount("DEVICES_UNKNOWN_{account}", plain(mark())),
  /** When the server last showed this device the account's chats, by its own clock. */
  servedAt: ofAccount("servedAt_{account}", plain(decimal())),
  /** The end of the last absence of the server after which it was told again what it may have forgotten. */
  MENDED_UP_TO: ofAccount("MENDED_UP_TO_{account}", plain(decimal())),
  ERASURE_OWED: ofAccount("ERASURE_OWED_{account}", assured(mark())),
  /** Everybody whom the account knows is to be erased with its chats. */
  PEOPLE_OWED: ofAccount("PEOPLE_OWED_{account}", assured(mark())),
  /** The account's secrets are to be erased with its chats. */
  SECRETS_OWED: ofAccount("SECRETS_OWED_{account}", assured(mark())),
  /** When the reverse PIN was entered. Kept until the other devices and people have heard of it. */
  REVERSE_PIN_AT: ofAccount("REVERSE_PIN_AT_{account}", assured(decimal())),
  /**
   * Set where somebody who tries PINs out mustn't learn that it was that one, until the owner has opened the account. The
   * app's icon goes on showing so many unread chats.
   */
  REVERSE_PIN_UNSEEN: ofAccount("REVERSE_PIN_UNSEEN_{account}", assured(decimal())),
  /** What this phone's own clock showed then, if the server has yet to tell the time. */
  REVERSE_PIN_CLOCK: ofAccount("REVERSE_PIN_CLOCK_{account}", assured(record), "itself"),
  /** The server was asked to close the account, and may have done so. */
  DELETION_ASKED: ofAccount("DELETION_ASKED_{account}", plain(mark())),
  /** Everything of the account is to leave this device: it was closed or removed, or its linking isn't over. */
  REMOVAL_OWED: ofAccount("REMOVAL_OWED_{account}", assured(mark())),
  /** The lock has judged one wrong PIN too many, and the sign-out that follows may be cut short. */
  LOCKOUT_OWED: ofAccount("LOCKOUT_OWED_{account}", plain(mark())),
  /** This device shares the account with the phone that linked it. */
  IS_LINKED_DEVICE: ofAccount("IS_LINKED_DEVICE_{account}", plain(mark())),
  PREV_DEVICE_DATA: ofAccount("{account}_PREV_DEVICE_DATA", plain(record), "itself"),
  /** When the code was mailed that the account owes. */
  SIGN_IN_CODE_MAILED_AT: ofAccount("SIGN_IN_CODE_MAILED_AT_{account}", plain(decimal())),
  /** How far the paged re-sync of the friends is. */
  REQUIRE_FRIENDS_V8: ofAccount("{account}_REQUIRE_FRIENDS_V8", plain(record), "people"),
  /** Like `REQUIRE_FRIENDS_V8`, for a re-sync that the person watches. */
  FORCE_SYNC_FRIENDS_V1: ofAccount("{account}_Force_Sync_Friends_V1", plain(record), "people"),
  UPDATE_PROCESS_COMPLETED: ofAccount("UPDATE_PROCESS_COMPLETED_{account}", plain(flag())),
  newUpdateFetchDetailsV4: ofAccount("{account}_newUpdateFetchDetailsV4", plain(mark())),
  EMIT_APP_VERSION_V8: ofAccount("{account}_EMIT_APP_VERSION_V8", plain(mark())),
  isGroupKeysShifted: ofAccount("{account}_isGroupKeysShifted", plain(mark())),
  isDotZeroHandled: ofAccount("isDotZeroHandled_{account}_V1", plain(mark())),
  /** The last day, as "YYYYMMDD", on which this device looked for old notes of erased messages to drop. */
  MARKERS_DROPPED_ON: ofAccount("MARKERS_DROPPED_ON_{account}", plain(text()), "itself"),
  /** The other devices have been told of how the account protects itself in its chats, and asked for the same. */
  areProtectionsTold: ofAccount("areProtectionsTold_{account}", plain(mark()), "history"),
  reactionsTableMigrated: ofAccount("reactionsTableMigrated_{account}", plain(mark("1"))),
  WRONG_SEARCH_ATTEMPT: ofAccount("WRONG_SEARCH_ATTEMPT_{account}", plain(record), "itself"),

  // What is to be shown, or has been
  ONBOARDING_V1_NEW_USER: ofAccount("ONBOARDING_V1_NEW_USER_{account}", plain(mark())),
  /** The chat with the official account is still to be planted. */
  WELCOME_OWED: ofAccount("WELCOME_OWED_{account}", plain(mark())),
  ONBOARDING_V1_DONE: ofAccount("ONBOARDING_V1_DONE_{account}", plain(mark())),
  ONBOARDING_V1_DONE_MESSAGES: ofAccount("ONBOARDING_V1_DONE_MESSAGES_{account}", plain(mark())),
  ONBOARDING_V1_DONE_CALLS: ofAccount("ONBOARDING_V1_DONE_CALLS_{account}", plain(mark())),
  /** The names, by id, of groups that the last admin has left to this account. */
  INHERITED_GROUPS: ofAccount("INHERITED_GROUPS_{account}", plain(record), "people"),
  SELF_DESTRUCTION_EXECUTED: ofAccount("SELF_DESTRUCTION_EXECUTED_{account}", plain(mark())),
  DECOY_PIN_DISABLED_POPUP: ofAccount("DECOY_PIN_DISABLED_POPUP_{account}", plain(mark())),
  HIDE_DO_NOT_DISTURB_CONFIRMATION_MODAL: ofAccount(
    "HIDE_DO_NOT_DISTURB_CONFIRMATION_MODAL_{account}",
    plain(mark()),
  ),
  slowNotificationModalDisplayed: ofAccount(
    "slowNotificationModalDisplayed_{account}",
    plain(flag()),
  ),
  isShowBottomGuideShowed: ofAccount("{account}_isShowBottomGuideShowed", plain(flag())),
  VIEW_ONCE_HINT_SHOWN: ofAccount("VIEW_ONCE_HINT_SHOWN_{account}", plain(flag())),
  VIEW_ONCE_INFO_SHOWN: ofAccount("VIEW_ONCE_INFO_SHOWN_{account}", plain(flag())),
  /** Whether the account is done with the caution about its Quon. Only a sign-up turns this off. */
  QUONCAUTION: ofAccount("QUONCAUTION_{account}", plain(flag(true))),
  ACCESS_ID_REMINDER_TIME: ofAccount("ACCESS_ID_REMINDER_TIME_{account}", plain(decimal())),

  friend: ofFriend("{friend}_{account}", plain(recordOrNull)),

  chatDetails: ofChat("chatDetails_{chat}_{account}", plain(recordOrNull)),
  lastMessage: ofChat("lastMessage_{chat}_{account}", plain(recordOrNull)),
  unreadCount: ofChat("unreadCount_{chat}_{account}", plain(decimal())),
  /** The chat or group as the server last listed it, with its digest. Of a chat that was only named, the digest alone. */
  serverEntry: ofChat("serverEntry_{chat}_{account}", plain(record)),
  ...chatWords,
  /**
   * Whether people who are sent media in this chat may save them, as earlier releases keep it. It is still written, for
   * whoever goes back to one of them. The next release may delete this and `SHARED_ALLOW_DOWNLOAD`.
   */
  ALLOW_DOWNLOAD: ofChat("{account}_ALLOW_DOWNLOAD_{chat}", plain(flag(true))),
  /** The same from when the accounts on this phone chose together. */
  SHARED_ALLOW_DOWNLOAD: ofChat("ALLOW_DOWNLOAD_{chat}", plain(flag(true))),
  VOICE_SPEAKER_PLAYBACK: ofChat("VOICE_SPEAKER_PLAYBACK_{chat}", plain(flag())),
  VOICE_SPEAKER_BT_OVERRIDE: ofChat("VOICE_SPEAKER_BT_OVERRIDE_{chat}", plain(flag())),
};
