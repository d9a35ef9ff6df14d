/** Every reason for which the server says no, with the sentence that goes with it. */
export const REASONS = {
  invalid_request: "The request doesn't fit.",
  not_allowed: "You may not do this.",
  not_found: "That doesn't exist any more.",
  not_matched: "That doesn't match. Check it and try again.",
  not_possible: "That isn't possible.",
  expired: "That has expired.",
  too_many_requests: "Too many attempts. Try again later.",
  server_busy: "The server is busy. Try again in a moment.",
  second_step_required: "Enter the code from your email first.",

  "invalid-creds": "That PIN or password is wrong.",
  account_locked: "Too many wrong attempts. Try again later.",
  user_not_found: "No account has this number.",
  user_blocked: "This account is blocked.",
  device_blocked: "This device is blocked.",
  device_unknown: "This account is in use on another device. Sign in again.",
  number_not_reserved: "This number is no longer reserved for you. Go back and take a new one.",
  too_many_accounts: "Too many accounts were made from this network today. Try again tomorrow.",
  is_decoy_pin: "That, forwards or backwards, is your decoy PIN. Choose another.",
  // Named as the app's own texts for them.
  alert30: "With the reverse PIN on, your PIN can’t read the same backwards. Choose another.",
  decoy_pin_cannot_be_yarvo_pin: "That’s your real PIN. Choose another.",
  decoy_pin_cannot_be_yarvo_pin_reverse: "That’s your real PIN backwards. Choose another.",
  login_id_taken: "That login ID is taken.",

  friend_not_exists: "No account has this number.",
  friend_deleted: "This account has been deleted.",
  already_friends: "You're already friends.",
  too_many_contacts: "Your contact list is full. Remove somebody first.",
  already_in_spam: "This person has already sent you a request.",

  group_exists: "There is a group with this id already.",
  group_full: "This group is full.",
  already_in_group: "Already in the group",
  too_many_groups: "You are in too many groups. Delete one from your list first.",

  key_changed: "This person's key has changed.",
  not_answered_yet: "You can write more once this person has answered.",
  message_too_large: "That is too large to send.",
  inbox_full: "Too much of what you sent is still undelivered. The rest will follow later.",

  file_too_large: "The file is too large.",
  storage_full: "There is no room for more files on the server. Try again later.",
  too_many_uploads: "Too much was uploaded from this network today. Try again tomorrow.",
  not_a_picture: "Choose a JPEG, PNG, WebP or GIF picture.",
  mail_failed: "The email couldn't be sent. Try again later.",
  translation_unavailable: "This server can't translate at the moment.",
  push_not_possible: "This server can't send to your browser's push service.",
} as const;

export type Reason = keyof typeof REASONS;

interface Details {
  message?: string;
  lockdate?: string;
  userNumber?: string;
  /** With `inbox_full`: there is no space, where else too much came at once. */
  isLasting?: boolean;
  /** With `inbox_full`: nobody else is in the group yet. Earlier releases take it for a lack of space, and wait too. */
  awaitsFirst?: boolean;
}

/** Thrown anywhere below a route; reaches the client as `status` "error". */
export class Refusal extends Error {
  readonly data: Details & { statusCode: Reason };

  constructor(statusCode: Reason, details: Details = {}) {
    super(details.message ?? REASONS[statusCode]);
    this.data = { ...details, statusCode, message: this.message };
  }
}

export function refuse(reason: Reason, details?: Details): never {
  throw new Refusal(reason, details);
}

/** The app answers HTTP 401 by fetching a new token, so nothing else may be called that. */
export const unauthorised = () => Object.assign(new Error("Unauthorised"), { statusCode: 401 });
