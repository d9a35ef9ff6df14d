import { inBackground } from "@/core/debugLog";
import { isSocketConnected } from "@/core/state/socket";
import { isClockInDoubt } from "@/core/time/serverClock";
import { checkClock } from "./maintenance";

const LOOK_EVERY_MS = 10_000;

/**
 * Many a computer sets its clock right some minutes after it has started, and until the next connection all
 * that is written would be dated wrong by as much.
 */
export function watchClock(): void {
  setInterval(() => {
    if (isSocketConnected() && isClockInDoubt()) inBackground("Asking the time", checkClock());
  }, LOOK_EVERY_MS);
}
