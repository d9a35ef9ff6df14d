import { isAppLocked, subscribeToLock } from "@/core/appLock";
import { afterPause, TYPING_PAUSE_MS } from "@/core/time/idle";
import { entriesJudged } from "@/services/lock/entries";
import { firstScreenShown } from "../firstScreen";

/** An owner is in by then. A finder mustn't keep the phone offline by typing, since an erasure may be ordered. */
const LONGEST_MS = 5000;

/** The first frame may still be without the list. A page that is hidden meanwhile draws none, and the limit holds. */
function afterTwoFrames(step: () => void): void {
  requestAnimationFrame(() => requestAnimationFrame(() => setTimeout(step)));
}

/**
 * Resolves with the chat list on the screen, or with a lock at which nobody is typing, or not the right PIN. Whatever a
 * start does before that holds up the PIN, and the list behind it.
 */
export async function nobodyWaits(): Promise<void> {
  await firstScreenShown();
  if (!isAppLocked()) return;
  await new Promise<void>((resolve) => {
    const forget = afterPause(TYPING_PAUSE_MS, async () => {
      await entriesJudged();
      if (isAppLocked()) finish();
    });
    const stop = subscribeToLock(() => isAppLocked() || afterTwoFrames(finish));
    const limit = setTimeout(finish, LONGEST_MS);
    function finish(): void {
      clearTimeout(limit);
      forget();
      stop();
      resolve();
    }
  });
}
