import { inBackground } from "@/core/debugLog";
import { isSocketConnected } from "@/core/state/socket";
import { isClockInDoubt } from "@/core/time/serverClock";
import { checkClock } from "./maintenance";

const LOOK_EVERY_MS = 10_000;
/** Ten minutes of them. */
const MOST_LOOKS_SKIPPED = 60;

/**
 * Many a computer sets its clock right some minutes after it has started, and until the next connection all
 * that is written would be dated wrong by as much. An answer that comes late doesn't end the doubt, so on a
 * slow line it asks ever more seldom.
 */
export function watchClock(): void {
  let skipped = 0;
  let toSkip = 0;
  setInterval(() => {
    if (!isClockInDoubt()) skipped = toSkip = 0;
    else if (toSkip > 0) toSkip -= 1;
    else if (isSocketConnected()) {
      toSkip = skipped = Math.min(2 * skipped + 1, MOST_LOOKS_SKIPPED);
      inBackground("Asking the time", checkClock());
    }
  }, LOOK_EVERY_MS);
}
