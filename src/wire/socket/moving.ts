/** How an account moves to another phone without losing what is new on the last one. */

/**
 * The server's word to the phone that holds the account: another one is about to take it over. It is acknowledged
 * once the backup has what was new here, or can't get it, with whether it has all. Earlier releases don't say.
 */
export const MOVE_AHEAD = "MOVE_AHEAD";

/** So long the other phone waits for that. Earlier releases give up on a request after ten seconds. */
export const LAST_BACKUP_MS = 8000;
