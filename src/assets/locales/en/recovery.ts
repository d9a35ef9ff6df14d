/**
 * Leads a user back into an account, and sets up the means to do so beforehand: email codes, three
 * questions or a private phrase serve as proof before a password or PIN is replaced. PROOF_EXPIRED
 * sends the user back to that proof. Some limits are plain words here and must change with the
 * code that enforces them: ten minutes for a code, three questions, two words for a phrase whose
 * capitals and spaces count. The password rule is repeated word for word in PASS_STRENGTH_PROMPT
 * in services. EMAIL_HELPS_AT_LOGIN quotes an option as {0}; passing that option's own label keeps
 * the two alike.
 */
export const recovery = {
  // Codes by email
  EMAIL: "Email",
  ENTER_EMAIL: "Email address",
  ENTER_CODE: "Code",
  RESEND_IN: "Send another in {0}",
  ALERT2: "That doesn’t look like an email address. Check it and try again.",
  RECOVERY_THROUGH_EMAIL: "Recover by email",
  WE_WILL_SEND_YOU_A_CODE: "Enter the recovery email of this account. We’ll send a code there.",
  RECOVERY_EMAIL: "Recovery email",
  PLEASE_ENTER_EMAIL: "If you forget your PIN or password, we’ll send a code to this address.",
  EMAIL_VERIFICATION: "Check your email",
  ENTER_VERIFICATION_CODE_TXT: "Enter the code we sent to {0}.",
  CODE_EXPIRES: "It’s good for ten minutes.",
  CODES_GO_TO_OLD_EMAIL: "Two-step verification still sends its codes to your old email address.",

  // A forgotten password
  PLEASE_SELECT_AN_OPTION: "What did you forget?",
  RECOVER_YOUR_YARVO_NUMBER_OR_PASSWORD: "Find your Quon, or set a new password.",
  RECOVER_YOUR_YARVO_NUMBER: "My Quon",
  RESET_PASSWORD: "My password",
  RECOVER_YOUR_YARVO_ACCOUNT: "Find your account",
  RECOVER_YOUR_YARVO_PASSWORD: "Recover your password",
  ENTER_YOUR_9_DIGIT_YARVO_NUMBER_FOR_ACCOUNT_VERIFICATION:
    "Enter your Quon to see how you can prove the account is yours.",
  ALERT3: "No account has this Quon. Check the digits and try again.",
  ALERT11: "This account has no recovery option, so its password can’t be replaced.",
  RESET_YOUR_PASSWORD_FOR_YOUR_YARVO_NUMBER: "Choose how to prove that {0} is yours.",
  CREATE_NEW_PASSWORD: "Create a new password",
  ENTER_YOUR_NEW_PASSWORD: "Use at least 8 characters, with a letter and a digit or symbol.",
  ENTER_PASSWORD: "New password",
  CONFIRM_PASSWORD: "New password again",
  PASSWORD_CANNOT_BE_EMPTY: "Enter the new password twice.",
  ALERT4: "The two passwords differ. Check them and try again.",
  PASSWORD_UPDATED_SUCCESSFULLY: "Your password was changed.",
  PROOF_EXPIRED: "That took too long. Prove again that the account is yours.",

  // A forgotten PIN
  RECOVER_YOUR_YARVO_PIN: "Recover your PIN",
  RESET_YOUR_PIN_FOR_YOUR_YARVO_NUMBER: "Choose how to prove that {0} is yours.",
  EMAIL_HELPS_AT_LOGIN:
    "To use your recovery email, log out. Then choose “{0}” as you log in again.",

  // Proofs
  SECURITY_QUESTIONS: "Security questions",
  SECURITY_PHRASE: "Private phrase",
  ANSWER_FOR_QUESTION: "Your answer",
  ALERT5: "Not all of the answers are right. Try again.",
  ENTER_YOUR_SECURITY_PHRASE: "Your private phrase",
  HINT: "Hint: {0}",

  // Setting up
  SET_UP_ACCOUNT_RECOVERY: "Account recovery",
  RECOVERY_OPTIONS: "Ways back in",
  RECOVERY_REQUIRED_TEXT:
    "If you forget your PIN or password, one of these proves that the account is yours.",
  MAY_BE_IN_SETTINGS: "You can change these in Settings at any time.",
  CAUTION: "Never share your answers or your phrase. Yarvo won’t ask for them in a chat.",
  SELECT_THREE_QUESTIONS: "Choose three questions that only you can answer.",
  SELECT_YOUR_QUESTION: "Choose a question",
  QUESTIONS: "Questions",
  QUESTION_TAKEN: "Already chosen",
  PHRASE_SELECT: "Choose your private phrase",
  TWO_WORDS_MINIMUN: "Use at least two words. Capitals and spaces count.",
  YOUR_PHRASE_HINT: "A hint, if you like",
} as const;
