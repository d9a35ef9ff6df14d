import { isLedToChat, whenTappedChatIsThere } from "@/account/lock/tappedChat";
import { isAppLocked, subscribeToLock } from "@/core/appLock";
import { delay } from "@/core/async/deadline";
import { latestStart } from "@/core/state/startedUp";
import { afterPause, TYPING_PAUSE_MS } from "@/core/time/idle";
import { entriesJudged } from "@/services/lock/entries";
import { firstScreenShown } from "../firstScreen";

/** An owner is in by then. A finder mustn't keep the phone offline by typing, since an erasure may be ordered. */
const LONGEST_MS = 5000;

let limit = { start: -1, reached: Promise.resolve() };

/** All steps of a start share one limit, which counts from the first that waits. */
function limitReached(): Promise<void> {
  const start = latestStart();
  if (limit.start !== start) limit = { start, reached: delay(LONGEST_MS) };
  return limit.reached;
}

/** The first frame may still be without the list. A page that is hidden meanwhile draws none, and the limit holds. */
async function onceArrived(step: () => void): Promise<void> {
  if (isLedToChat()) await whenTappedChatIsThere();
  requestAnimationFrame(() => requestAnimationFrame(() => setTimeout(step)));
}

/**
 * Resolves with the chat list on the screen, or the chat that somebody has been led to, or with a lock at which nobody is
 * typing, or not the right PIN. Whatever a start does before that holds up the PIN, and what it opens.
 */
export async function nobodyWaits(): Promise<void> {
  await firstScreenShown();
  if (!isAppLocked()) return;
  await new Promise<void>((resolve) => {
    const forget = afterPause(TYPING_PAUSE_MS, async () => {
      await entriesJudged();
      if (isAppLocked()) finish();
    });
    const stop = subscribeToLock(() => isAppLocked() || void onceArrived(finish));
    void limitReached().then(finish);
    function finish(): void {
      forget();
      stop();
      resolve();
    }
  });
}
