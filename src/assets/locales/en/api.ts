/**
 * Holds the words for failed requests, most of them keyed by the server's own status codes. A key
 * must therefore match its code to the letter, including the hyphen in INVALID-CREDS, which is why
 * that one is quoted. The first two stand apart from the codes: one for a server that can't be
 * reached, one for a refusal in general. Two codes may share their words, as USER_NOT_FOUND and
 * FRIEND_NOT_EXISTS do. `atLock` spreads these texts first, so an equal key in `callScreens` or
 * `security` would replace one there.
 */
export const api = {
  REQUEST_FAILED: "Couldn’t reach the server. Check your connection and try again.",
  REQUEST_REFUSED: "That didn’t work. Try again.",

  // The server's status codes, in capitals.
  INVALID_REQUEST: "Something there isn’t right. Check it and try again.",
  NOT_ALLOWED: "You aren’t allowed to do that.",
  NOT_FOUND: "That no longer exists.",
  NOT_MATCHED: "That doesn’t match. Check it and try again.",
  NOT_POSSIBLE: "That isn’t possible.",
  EXPIRED: "That has expired.",
  TOO_MANY_REQUESTS: "Too many attempts. Try again later.",
  SERVER_BUSY: "The server is busy. Try again in a moment.",
  SECOND_STEP_REQUIRED: "Enter the code from your email first.",

  "INVALID-CREDS": "Wrong PIN or password. Try again.",
  ACCOUNT_LOCKED: "Too many wrong tries. Try again later.",
  USER_NOT_FOUND: "No account has this Quon.",
  USER_BLOCKED: "This account is blocked.",
  DEVICE_BLOCKED: "This device is blocked.",
  DEVICE_UNKNOWN: "This account is in use on another device. Log in again.",
  NUMBER_NOT_RESERVED: "This Quon is no longer reserved for you. Go back and take a new one.",
  TOO_MANY_ACCOUNTS: "Too many accounts were made from this network today. Try again tomorrow.",
  NETWORK_FULL:
    "Too many phones use this network. Yours gets in as soon as there’s room. You can also try another network.",
  LOGIN_ID_TAKEN: "That login ID is taken.",
  IS_DECOY_PIN: "That’s your decoy PIN, forwards or backwards. Choose another.",

  FRIEND_NOT_EXISTS: "No account has this Quon.",
  FRIEND_DELETED: "This account no longer exists.",
  ALREADY_FRIENDS: "You’re already friends.",
  TOO_MANY_CONTACTS: "Your contact list is full. Remove someone first.",
  ALREADY_IN_SPAM: "This person has already sent you a request.",
  MULTI_CLICKED_ERROR: "This link has already been used.",

  NOT_ANSWERED_YET: "You can write more once this person has answered.",
  MESSAGE_TOO_LARGE: "That is too large to send.",
  INBOX_FULL: "Too much of what you sent is still undelivered. The rest will follow later.",
  GROUP_EXISTS: "This group exists already.",
  GROUP_FULL: "This group is full.",
  TOO_MANY_GROUPS: "You’re in too many groups. Delete one from your list first.",

  FILE_TOO_LARGE: "The file is too large.",
  STORAGE_FULL: "There’s no room for more files on the server. Try again later.",
  TOO_MANY_UPLOADS: "Too much was uploaded from this network today. Try again tomorrow.",
  NOT_A_PICTURE: "Choose a JPEG, PNG, WebP or GIF picture.",
  MAIL_FAILED: "The email couldn’t be sent. Try again later.",
  TRANSLATION_UNAVAILABLE: "Translation isn’t available at the moment.",
} as const;
