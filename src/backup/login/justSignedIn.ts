/** Who may give up the stored backup without typing the PIN for that: whoever has typed it a moment ago. */
import { watchAccount, watchLeaving } from "@/core/async/lateReplies";
import { within } from "@/core/async/within";
import { ANSWERED_WITHIN_MS } from "@/core/state/away";

/**
 * Call it once a secret was typed. The result tells whether the phone is still in the same hands: the app was neither left
 * since, nor open for long.
 */
export function watchOwner(): () => boolean {
  const isSameAccount = watchAccount();
  const hasLeft = watchLeaving();
  const isRecent = within(ANSWERED_WITHIN_MS);
  return () => isSameAccount() && !hasLeft() && isRecent();
}

let isOwnerHere = () => false;

export function noteSignIn(): void {
  isOwnerHere = watchOwner();
}

export const hasJustSignedIn = (): boolean => isOwnerHere();
