/**
 * A typed PIN is judged once the app has started, and anybody can end the app until then. That saves no chats from the
 * reverse PIN: that it was typed is noted, and judged by the next start, ahead of any other entry.
 */
import { currentUserNumber } from "@/core/account";
import { corvelService } from "@/core/corvel";
import { tolerate } from "@/core/debugLog";
import { prefs } from "@/core/prefs";
import { forgetReverseTyped } from "@/db/accounts/users";
import { numberFrom } from "@/wire/fields";

/**
 * When the reverse PIN was typed in an earlier run that didn't come to judging it; 0 for never. It is noted with the count
 * of the guesses (`security/guesses.ts`). The record has it from the start, so what is typed in this run isn't cut short.
 */
export const reverseCutShortAt = (account: string): number =>
  account === currentUserNumber() ? numberFrom(corvelService.get().reverseTypedAt) : 0;

/** It has been judged, or no longer counts. */
export async function forgetTyped(account: string): Promise<void> {
  if (account === currentUserNumber()) corvelService.merge({ reverseTypedAt: null });
  await tolerate("Forgetting the reverse PIN", forgetReverseTyped(account));
}

/** Whether chats have still to be erased, here or elsewhere. */
export function isErasureOwed(account: string): boolean {
  const { ERASURE_OWED, REVERSE_PIN_AT } = prefs;
  return ERASURE_OWED.of(account).get() || REVERSE_PIN_AT.of(account).isStored();
}

/**
 * To be told whenever a part of what a reverse PIN erases is done. Where a full disk has stored no other note of that, what
 * was typed stands for it until nothing is left to do, here or elsewhere.
 */
export async function forgetTypedOnceDone(account: string): Promise<void> {
  if (!isErasureOwed(account)) await forgetTyped(account);
}

/**
 * Its owner is in the account, and the chats here have gone. What he writes from now on must outlast the next start, even if
 * others have still to hear of the reverse PIN.
 */
export function spareWhatFollows(account: string): void {
  const { ERASURE_OWED, REVERSE_PIN_AT } = prefs;
  const isUntold = REVERSE_PIN_AT.of(account).isStored();
  if (isUntold && !ERASURE_OWED.of(account).get()) void forgetTyped(account);
}
