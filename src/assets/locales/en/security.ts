/**
 * Speaks to the user at the PIN lock and whenever an account is logged out. Messages can nest:
 * WRONG_PIN has room for a whole sentence, so TRIES_LEFT with 3 gives "Wrong PIN. 3 tries left."
 * The "{0} try left" texts are singular and fit only 1; one warns of a lock, the other of a
 * logout. EVER is a fragment that fits after "locks for". The logout texts differ in what happens
 * to chats and linked devices, so choose by the actual outcome: ARE_YOU_SURE_YOU_WANT_TO_SIGNOUT
 * promises that chats stay. DONT_ASK_PIN_FOR_3_HOURS takes its duration from {0}, whatever the key
 * says.
 */
export const security = {
  APP_LOCKED: "Yarvo is locked",
  ENTER_YOUR_PIN: "Enter your PIN",
  PIN_CHANGED_FROM_TEXT: "Your PIN was changed in {0}. Enter the new one.",
  PIN_DIGITS_ENTERED: "Digits entered: {0} of {1}",
  PIN_NUMBER_PAD: "Number pad",
  PIN_DELETE_DIGIT: "Delete last digit",
  SWITCH_PIN_LENGTH: "Use a {0}-digit PIN instead",
  DONT_ASK_PIN_FOR_3_HOURS: "Don’t ask again for {0}",
  CHANGE_TURNOFF: "Change or turn off in Settings",
  FORGOT_PIN: "Forgot PIN?",
  TO_RESET_PIN:
    "A PIN can only be reset with a recovery option, and this account has none. If you can’t remember yours, you’ll need a new account.",
  ALERT19: "Wrong PIN. Try again.",
  CHATS_NOT_ERASED:
    "You’re logged out, but this account’s chats couldn’t be erased from this phone.",
  LINKED_NOT_LOGGED_OUT:
    "You’re logged out here, but your linked devices may still be logged in. Log in again to remove them.",
  SIGN_OUT_NOT_STORED:
    "You’re logged out, but this phone had no room to save that. When Yarvo next starts, this account will be back. Free some space and log out again.",
  PIN_NOT_CHECKED: "Couldn’t check your PIN. Free some space and try again.",
  WRONG_PIN: "Wrong PIN. {0}",
  TRIES_LEFT: "{0} tries left.",
  PASS_WRONG_ATTEMPT_ALERT: "{0} try left. After that, Yarvo locks for {1}.",
  LAST_TRY_BEFORE_SIGN_OUT: "{0} try left. After that, you’re logged out.",
  ACCOUNT_LOCKED_STATEMENT: "Too many wrong tries. Try again in {0}.",
  ACCOUNT_LOCKED_FOR_GOOD:
    "Your Account has been permanently locked due to multiple wrong attempts.",
  EVER: "an unlimited time",
  SIGN_OUT: "Log out",
  SIGN_OUT_ALERT_TEXT: "Log out on this phone? You’ll need your Quon and PIN to come back.",
  ARE_YOU_SURE_YOU_WANT_TO_SIGNOUT: "Log out on this phone? Your chats stay here.",
  SIGN_OUT_FOR_PASSWORD:
    "To replace your password, log out and log in again. Your chats stay here.",
  SESSION_ENDED_ALERT:
    "Your account was changed on another device, so it was logged out here. Log in again.",
  DEVICE_CHANGE_LOGOUT_ALERT: "Your account is now on another device, so it was logged out here.",
  SELF_DESTRUCT_DUE: "Self-destruct is due. Checking the time first…",
  SELF_DESTRUCT_SUCCESS_ALERT:
    "{0} went unused for the time you set, so its chats and contacts were erased from this phone.",
  SWITCH_NOT_AUTHORISED: "error in auth",
} as const;
