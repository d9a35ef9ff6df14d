/** Whether the account's owner has just shown, amid the open app, that it is in his own hands. */
import { currentUserNumber } from "./account";
import { announceLock, isAppLocked } from "./appLock";
import { within } from "./async/within";
import { ANSWERED_WITHIN_MS } from "./state/away";
import { noteProofs, proofsOf } from "./state/proofs";
import type { Typed } from "./typed";

/**
 * Whatever lets somebody into the account later asks for its PIN first, since the open app may be in anybody's
 * hands. The PIN was just typed for that, and is right. Under a decoy that is the decoy, which changes nothing.
 */
export function admitOwner(account: string, _pin: Typed): void {
  if (account !== currentUserNumber()) return;
  noteProofs(account, { owner: "here" });
  announceLock();
}

/** The page that needed the owner has closed or, "away", was left for so long that it may be somebody else's by now. */
export function dismissOwner(owner?: "away"): void {
  const account = currentUserNumber();
  const proofs = proofsOf(account);
  if (!proofs.owner) return;
  const mayFinish = isOwnerHere() ? within(ANSWERED_WITHIN_MS) : proofs.mayFinish;
  noteProofs(account, { owner, mayFinish });
  announceLock();
}

export function isOwnerHere(): boolean {
  return proofsOf(currentUserNumber()).owner === "here";
}

/** Whether a page that needs the owner stays as it is. A lock over it may yet find that he is back. */
export function mayStayOpen(): boolean {
  return isOwnerHere() || (proofsOf(currentUserNumber()).owner === "away" && isAppLocked());
}

/** For what sends such a change. It may have to be sent again after its page has closed. */
export function mayOpenWayIn(): boolean {
  return isOwnerHere() || proofsOf(currentUserNumber()).mayFinish?.() === true;
}
