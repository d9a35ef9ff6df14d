/**
 * A typed PIN is judged once the app has started, and anybody can end the app until then. That saves no chats from the
 * reverse PIN: that it was typed is noted, and judged by the next start, ahead of any other entry.
 */
import { currentUserNumber } from "@/core/account";
import { corvelService } from "@/core/corvel";
import { tolerate } from "@/core/debugLog";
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
