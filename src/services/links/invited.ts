import { isStillOpen } from "@/api/undecided";
import { createStore } from "@/core/createStore";
import { prefs } from "@/core/prefs";

/** An invitation has led somebody here who isn't signed in yet. It is followed once he is. */
export const isInvited = createStore(false);

/** Call it once the server has answered an invitation, or with why not. Without an answer, the next start follows it again. */
export function noteFollowed(error?: unknown): void {
  if (!isStillOpen(error)) prefs.unfollowedInvitation.remove();
}
