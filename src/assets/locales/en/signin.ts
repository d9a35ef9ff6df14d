/**
 * Supplies the English wording for logging in, choosing among remembered accounts, logging out and
 * removing an account. The ENTER_VALID_ texts answer input of the wrong form, while INVALID_QUON
 * and INVALID_LOGIN_ID answer well-formed input that matches no account. INVALID_LOGIN_TEXT speaks
 * of the password and INVALID_LOGIN_TEXT_PIN of the PIN, so the two can't be swapped. What {0}
 * stands for differs by text: a count of digits, a waiting time, a setting's name or an account.
 * The 9 digits, the 7 characters and the three wrong PINs are written out, and have to be changed
 * here by hand if those limits change.
 */
export const signin = {
  CONTINUE: "Continue",
  PLEASE_WAIT: "Please wait",

  LOGIN_WITH_QUON: "Log in with your Quon",
  ENTER_YOUR_9_DIGIT_QUON: "Enter the 9 digits you were given when you joined.",
  LOGIN_WITH_LOGINID: "Log in with your login ID",
  OR_LOGIN_WITH_LOGINID: "Or use your login ID",
  OR_LOGIN_QUON11: "Or use your Quon",
  ENTER_LOGIN_ID: "Enter your login ID",
  FORGOT_QUON: "Forgot your Quon?",
  NO_QUON_FOUND: "This phone doesn’t remember any Quon. Ask a friend who has you as a contact.",
  BIOMETRIC_TEXT_FOR_SETTING_DISABLED:
    "To find your Quon this way next time, turn on “{0}” in Settings.",
  WELCOME_TO: "Welcome",
  BUSINESS: "Business",
  ENTER_VALID_QUON: "A Quon has 9 digits. Check it and try again.",
  ENTER_VALID_LOGIN_ID: "A login ID has at least 7 characters. Check it and try again.",
  INVALID_QUON: "No account has this Quon. Check the digits and try again.",
  INVALID_LOGIN_ID: "No account has this login ID. Check it and try again.",
  QUON_NO_LONGER_EXISTS: "This account no longer exists. Log in with another Quon.",

  VERIFICATION_PIN: "Enter your PIN",
  ENTER_VERIFICATION_PIN_THIS_ACCOUNT: "The {0}-digit PIN you chose for this account",
  PIN_BEFORE_WAY_IN: "So that only you decide who gets into your account",
  INVALID_LOGIN_TEXT_PIN: "Wrong PIN for this Quon. Try again.",
  SIGNED_OUT_FOR_WRONG_PINS: "You were logged out after three wrong PINs. Log in to continue.",
  ACCOUNT_LOCK_ALERT: "This account is locked after too many wrong tries. Try again in {0}.",
  ENTER_YOUR_PASSWORD: "Enter your password",
  ACCOUNT_HAS_A_PASSWORD: "This account has a password as well as a PIN.",
  FORGOT_PASSWORD: "Forgot password?",
  PASSWORD_REQUIRED: "Enter your password first.",
  INVALID_LOGIN_TEXT: "Wrong password. Try again.",
  ERROR_PLEASE_TRY_AGAIN: "Couldn’t log you in. Try again.",
  SIGN_IN_NOT_SAVED: "Couldn’t finish on this phone. Free some space and try again.",

  YOUR_ACCOUNTS: "Your accounts",
  DIFFERENT_ACCOUNT: "Use a different account?",
  ALREADY_HAVE_AN_ACCOUNT: "Already have an account?",
  FORGET_ACCOUNT: "Remove",
  ARE_YOU_SURE_YOU_WANT_TO_DELETE_QUON_PERMANENTLY:
    "Remove {0} from this list? You’ll need the Quon to log in again.",

  ALREADY_LOGGED_IN: "You’re logged in on another device",
  ONCE_LOGIN_HERE:
    "Logging in here logs you out there as soon as that device is online. Your linked devices are logged out too, and your chats are erased from them. Earlier messages come back only from a backup. If backup is on, open Yarvo there now to include the latest ones.",
  LOGIN_ERASES_LINKED:
    "Logging in here logs out your linked devices as soon as they’re online, and your chats are erased from them. Earlier messages come back only from a backup.",
  ENTER_NEW_PIN_THERE: "To open your backup here, first enter your new PIN there.",
  DEVICE: "Device",
  DELETE_ALL_MY_MESSAGES: "Erase my messages on the other device as soon as it’s online",
  NOT_ERASED_THERE: "Your messages on the other device haven’t been erased.",
  ERASE_UNSTORED: "Some of these messages may not be in a backup yet. Those can’t be brought back.",
  ERASE_NEEDS_WORDS:
    "Your PIN doesn’t open your backup. Without your twelve words, none of these messages can be brought back.",

  SIGNING_OUT_OF_QUON: "Logging out of Quon",
  REMEMBER_ME_ON_THIS_DEVICE: "Remember me on this phone",
  PLEASE_REMEMBER_TO_SAVE_QUON: "Keep your Quon somewhere safe. You need it to log in again.",
  UNSENT_GOES_LATER: "Something hasn’t been sent yet. It will go when you open this account again.",
  UNSENT_IS_LOST: "Something hasn’t been sent yet, and would be lost.",
  CANT_SIGNOUT_DURING_CALL: "End the call before you log out.",

  QUONS_DELETION_WARNING: "Remove {0}?",
  SURE_YOU_WANT_TO_REMOVE_QUONS:
    "This takes the account off this phone. Its chats, contacts and keys here are erased. Chats that aren’t in a backup can’t be brought back.",
  "REVERSE_PIN_ALERT_2_TEXT-2": "They can’t be brought back.",
  QUONS_REMOVED_SUCCESSFULLY: "The account was removed from this phone.",
} as const;
