/**
 * A typed PIN is judged once the app has started, and anybody can end the app until then. That saves no chats from the
 * reverse PIN: what was typed is noted, and the next start judges it ahead of any other entry.
 */
import { prefs } from "@/core/prefs";
import { getUniqueMessageTime } from "@/core/time/clock";

/** What is typed in this run isn't cut short yet. */
let isOfThisRun = false;

/** Notes that the reverse PIN was typed, for as long as that is being judged. */
export async function noteWhileJudged<Verdict>(
  account: string,
  judge: () => Promise<Verdict>,
): Promise<Verdict> {
  const typedAt = prefs.REVERSE_TYPED_AT.of(account);
  isOfThisRun = true;
  typedAt.set(getUniqueMessageTime());
  try {
    return await judge();
  } finally {
    typedAt.remove();
  }
}

/** When the reverse PIN was typed in an earlier run that didn't come to judging it; 0 for never. */
export const cutShortAt = (account: string): number =>
  isOfThisRun ? 0 : prefs.REVERSE_TYPED_AT.of(account).get();
