/**
 * Texts for moments when normal use is interrupted: a required update, server maintenance, a login
 * request from another service, or a renewal of keys and contacts. SCHEDULE_MAINTENENCE_TIME_IS
 * takes the duration inside its sentence, while TO_IMPROVE_SERVICE ends in "Time left:" and has no
 * placeholder, so the remaining time has to be shown after it. Keys must be used exactly as
 * spelled: WE_APPLOLOGISE and WE_APOLOGISE_FOR are two different texts.
 */
export const notices = {
  APP_UPDATE_REQUIRED: "Time to update",
  UPDATE_SCREEN_TEXT_1: "This version of Yarvo is too old to connect.",
  UPDATE_SCREEN_TEXT_2: "Updating takes a moment, and your chats stay.",
  UPDATE_NOW: "Update now",

  SCHEDULED_MAINTENENCE_NOTICE: "Maintenance is coming up",
  TO_IMPROVE_OUR: "We’re going to work on our server.",
  SCHEDULE_MAINTENENCE_TIME_IS: "It takes {0}.",
  WE_APPLOLOGISE: "You can’t send or receive meanwhile. What you write goes out afterwards.",
  SCHEDULE_MAINTENANCE: "Back soon",
  TO_IMPROVE_SERVICE: "We’re working on our server. What you write goes out afterwards. Time left:",
  WE_APOLOGISE_FOR: "Sorry for the wait",
  YARVO_TEAM: "The Yarvo team",

  AUTHENTICATION: "Confirm it’s you",
  AUTHENTICATE_VEMMO_TEXT:
    "Vemmo asks who is logged in here. If you accept, it learns your name and your Quon, {0}.",

  PLEASE_WAIT_FOR_UPDATE: "Renewing your encryption keys. Keep Yarvo open.",
  PLEASE_WAIT_FOR_FRIENDS: "Fetching your contacts again. Keep Yarvo open.",
  WAITING_FOR_CONNECTION: "Waiting for a connection",
  UPDATE_PROCESS_FAILED: "That didn’t work. Check your connection and try again.",
  UPDATE_PROCESS_DONE: "All done",
  STAY_ANONYMOUS: "Stay anonymous",
} as const;
