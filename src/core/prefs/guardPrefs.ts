/**
 * What protects an account's owner on this phone, and what erases by itself, or is still to be erased. All of it has to hold at
 * the next start, however full the disk is, so all of it is `assured`.
 */
import { assured, chosen, ofAccount } from "./declare";
import { decimal, flag, integer, mark, record, text } from "./shapes";

export const guardPrefs = {
  /** Seconds; empty for never. */
  PURGE_MESSAGE_ID: ofAccount("PURGE_MESSAGE_ID_{account}", assured(text()), "itself"),
  /** Empty for never. */
  SELF_DESTRUCTION_ID: ofAccount("SELF_DESTRUCTION_ID_{account}", assured(text()), "itself"),
  SELF_DESTRUCTION_TIME: ofAccount(
    "SELF_DESTRUCTION_TIME_{account}",
    assured(decimal(Number.POSITIVE_INFINITY)),
  ),

  /** The window in which the PIN is not asked for. */
  pinDisabled: ofAccount("pinDisabled_{account}", assured(record), "itself"),
  DONT_ASK_PIN: ofAccount("DONT_ASK_PIN_{account}", chosen(flag(true), assured)),
  /** The same as somebody has left it with the decoy PIN. Kept until the real one is typed. */
  DONT_ASK_DECOY_PIN: ofAccount("DONT_ASK_DECOY_PIN_{account}", chosen(flag(true), assured)),
  /** The decoy PIN's digest, while that isn't asked for again. */
  DECOY_PIN_SKIPPED: ofAccount("DECOY_PIN_SKIPPED_{account}", assured(text()), "itself"),
  /** For how many hours. */
  DONT_ASK_HOURS: ofAccount("DONT_ASK_HOURS_{account}", chosen(integer(12), assured)),
  /** The same as somebody has chosen in the decoy's settings. Kept until the real PIN is typed. */
  DONT_ASK_DECOY_HOURS: ofAccount("DONT_ASK_DECOY_HOURS_{account}", chosen(integer(12), assured)),
  /** The last change of the PIN on another device of which the server has told. */
  PIN_CHANGED_ELSEWHERE: ofAccount("PIN_CHANGED_ELSEWHERE_{account}", assured(record), "itself"),
  /** The last of them of which the lock no longer tells, since a decoy was typed. */
  PIN_CHANGE_UNTOLD: ofAccount("PIN_CHANGE_UNTOLD_{account}", assured(decimal()), "itself"),
  /** A decoy was typed where only the server can tell the PIN. Whoever looks on takes it for that. */
  DECOY_TAKEN_FOR_PIN: ofAccount("DECOY_TAKEN_FOR_PIN_{account}", assured(mark()), "itself"),
  /** A decoy or reverse PIN has shown the account empty, and its real one wasn't typed since. */
  SHOWN_EMPTY: ofAccount("SHOWN_EMPTY_{account}", assured(mark()), "itself"),
  /** The account is new here since `ACCOUNTS_HIDDEN`, so whoever uses it may know of no other. */
  CAME_WHILE_HIDDEN: ofAccount("CAME_WHILE_HIDDEN_{account}", assured(mark()), "itself"),
  /** The lock has judged one wrong PIN too many, and the sign-out that follows may be cut short. */
  LOCKOUT_OWED: ofAccount("LOCKOUT_OWED_{account}", assured(mark())),

  /** Protections that hold here and that the server hasn't been told of. */
  UNSENT_PROTECTIONS: ofAccount("UNSENT_PROTECTIONS_{account}", assured(record), "itself"),
  /** When each of them was chosen. */
  PROTECTIONS_CHOSEN_AT: ofAccount("PROTECTIONS_CHOSEN_AT_{account}", assured(record), "itself"),

  ERASURE_OWED: ofAccount("ERASURE_OWED_{account}", assured(mark())),
  /** Everybody whom the account knows is to be erased with its chats. */
  PEOPLE_OWED: ofAccount("PEOPLE_OWED_{account}", assured(mark())),
  /** The account's secrets are to be erased with its chats. */
  SECRETS_OWED: ofAccount("SECRETS_OWED_{account}", assured(mark())),
  /** When the reverse PIN was entered. Kept until the other devices and people have heard of it. */
  REVERSE_PIN_AT: ofAccount("REVERSE_PIN_AT_{account}", assured(decimal())),
  /** What this phone's own clock showed then, if the server has yet to tell the time. */
  REVERSE_PIN_CLOCK: ofAccount("REVERSE_PIN_CLOCK_{account}", assured(record), "itself"),
  /** The server was asked to close the account, and may have done so. */
  DELETION_ASKED: ofAccount("DELETION_ASKED_{account}", assured(mark())),
  /** Everything of the account is to leave this device: it was closed or removed, or its linking isn't over. */
  REMOVAL_OWED: ofAccount("REMOVAL_OWED_{account}", assured(mark())),
};
