/** Told before the app is there, so these travel with the page's entry. */
export const boot = {
  TRY_AGAIN: "Try again",
  OPEN_IN_OTHER_WINDOW: "Yarvo is open in another window.",
  USE_IT_HERE: "Use it here",
  IN_CALL_IN_OTHER_WINDOW: "You’re in a call in the other window. Using Yarvo here ends it.",
  END_CALL: "End call",
  WINDOW_STORES_NOTHING:
    "This window doesn’t let Yarvo store anything. If it is a private window, open Yarvo in an ordinary one; otherwise allow this site to store data.",
  STILL_LOADING: "Yarvo is taking a while to load. Your connection may be slow.",
  BEING_UPDATED: "Yarvo is being updated. This may take a few minutes. Keep it open.",
  APP_NOT_STARTED: "Yarvo couldn’t start. Nothing was erased. ({0})",
};
