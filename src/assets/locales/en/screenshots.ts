/**
 * Describes who may take screenshots and who gets locked out for taking one. The wording speaks of
 * asking a contact's phone, because a browser can neither block nor notice a screenshot. The two
 * lists are opposites: with contacts A, B and C and only B chosen, "except" leaves B free to take
 * screenshots, while "only for" leaves A and C free. SELECT_CONTACTS_TO_EXCLUDE and
 * SELECT_SPECIFIC_CONTACTS ask the matching questions, so swapping them would reverse the user's
 * choice.
 */
export const screenshots = {
  SCREENSHOT_PROTECTION: "Screenshot protection",
  SCREENSHOTS_NOT_ENFORCED:
    "A browser can’t block or notice screenshots, so this phone can’t enforce it.",

  DISABLE_SCREENSHOTS_FOR_EVERYONE: "For everyone",
  DISABLE_SCREENSHOTS_FOR_EVERYONE_DESC:
    "Asks every contact’s phone to block screenshots of your chat.",
  DISABLE_FOR_EVERYONE_EXCEPT: "For everyone except…",
  DISABLE_FOR_EVERYONE_EXCEPT_DESC: "Only the contacts you choose may take screenshots.",
  DISABLE_FOR_SELECTED_CONTACTS: "Only for…",
  DISABLE_FOR_SELECTED_CONTACTS_DESC: "Everyone else may take screenshots.",
  NO_SCREENSHOT_PROTECTION: "For nobody",
  NO_SCREENSHOT_PROTECTION_DESC: "Your contacts may take screenshots of your chats.",
  BLOCK_UPON_SCREENSHOT_DESC: "Locks a contact out of your chat once they take a screenshot.",
  SOME_CONTACTS: "Contacts: {0}",

  EXCLUDE_CONTACTS: "Exclude contacts",
  SELECT_CONTACTS_TO_EXCLUDE: "Who may take screenshots?",
  SELECT_SPECIFIC_CONTACTS: "Who may not take screenshots?",
  CHOOSE_CONTACTS: "Choose contacts",
  DESELECT_ALL: "Deselect all",
  NO_CONTACTS_FOUND: "No contacts found",

  BLOCK_UPON_SS_INTRO:
    "Choose contacts who are locked out of your chat once they take a screenshot. Only you can let them back in.",
  BLOCK_UPON_SS_PRIVACY: "Each of them sees a notice in the chat.",
} as const;
