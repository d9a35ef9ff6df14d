import { checkFeatureAccess } from "@/core/corvel/featureAccess";
import { globalState } from "@/core/globalState";
import { getAccurateTime } from "@/core/time/clock";
import { device } from "@/device";
import { hangUp } from "./controls";
import { currentCall } from "./currentCall";
import { runningCall } from "./lifecycle";

const CHECK_MS = 1000;
const MINUTE_MS = 60_000;

function endIfTooLong(): void {
  const since = runningCall()?.since;
  if (!since || checkFeatureAccess("specialCallingLimitations")) return;
  if (getAccurateTime() - since >= globalState.singleActiveCallDuration * MINUTE_MS) hangUp();
}

/** Ends a call of either kind at the longest length that the server allows. */
export function initCallDurationWatch(): void {
  let check: ReturnType<typeof setInterval> | undefined;
  currentCall.subscribe(() => {
    const isTalking = Boolean(runningCall()?.since);
    if (isTalking === (check !== undefined)) return;
    clearInterval(check);
    // Browsers don't hold back the timers of a page in a call, and a frozen one checks as it wakes.
    check = isTalking ? setInterval(endIfTooLong, CHECK_MS) : undefined;
  });
  device.appState.onChange((state) => state === "active" && endIfTooLong());
}
