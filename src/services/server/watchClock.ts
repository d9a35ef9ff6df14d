import { inBackground } from "@/core/debugLog";
import { isSocketConnected } from "@/core/state/socket";
import { isClockInDoubt } from "@/core/time/serverClock";
import { checkClock } from "./maintenance";

const LOOK_EVERY_MS = 10_000;
/** So many looks take ten minutes. */
const MOST_LOOKS_SKIPPED = 60;

/**
 * Asks the server for the time when the clock has jumped. Many computers correct their clocks some
 * minutes after they have started, and until the next connection everything written would be dated
 * wrong. An answer that comes late doesn't end the doubt, so on a slow line this asks less and less
 * often.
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
