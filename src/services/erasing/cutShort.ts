/**
 * A typed PIN is judged once the app has started, or the server has answered, and anybody can end the app until then. That
 * saves no chats from the reverse PIN: what was typed is noted, and judged by the next start, ahead of any other entry.
 */
import { currentUserNumber } from "@/core/account";
import { corvelService } from "@/core/corvel";
import { tolerate } from "@/core/debugLog";
import { secrets } from "@/core/prefs";
import { getUniqueMessageTime } from "@/core/time/clock";
import type { Typed } from "@/core/typed";
import { forgetReverseTyped } from "@/db/accounts/users";
import { numberFrom, textFrom } from "@/wire/fields";

/**
 * When the reverse PIN was typed in an earlier run that didn't come to judging it; 0 for never. It is noted with the count
 * of the guesses (`security/guesses.ts`). The record has it from the start, so what is typed in this run isn't cut short.
 */
export const reverseCutShortAt = (account: string): number =>
  account === currentUserNumber() ? numberFrom(corvelService.get().reverseTypedAt) : 0;

/** What the server has yet to judge, and may know as the reverse PIN. */
export function unansweredPin(account: string): { pin: string; typedAt: number } | undefined {
  const { pin, typedAt } = Object(secrets.unansweredPin.of(account).get());
  return pin ? { pin: textFrom(pin), typedAt: numberFrom(typedAt) } : undefined;
}

export function noteUnanswered(account: string, pin: Typed): Promise<void> {
  const note = secrets.unansweredPin.of(account);
  return tolerate("Noting an entry", note.save({ pin, typedAt: getUniqueMessageTime() }));
}

export const forgetUnanswered = (account: string): Promise<void> =>
  tolerate("Forgetting an entry", secrets.unansweredPin.of(account).remove());

export const isCutShort = (account: string): boolean =>
  reverseCutShortAt(account) > 0 || unansweredPin(account) !== undefined;

/** It has been judged, or no longer counts. */
export async function forgetTyped(account: string): Promise<void> {
  if (account === currentUserNumber()) corvelService.merge({ reverseTypedAt: null });
  const forgotten = tolerate("Forgetting the reverse PIN", forgetReverseTyped(account));
  await Promise.all([forgotten, forgetUnanswered(account)]);
}
