import { showMessage } from "@/core/alerts";
import { checkFeatureAccess } from "@/core/corvel/featureAccess";
import { globalState } from "@/core/globalState";
import { translateText } from "@/core/texts";
import { steadyTime } from "@/core/time/clock";
import { device } from "@/device";
import { hangUp } from "./controls";
import { currentCall } from "./currentCall";
import { runningCall } from "./lifecycle";

const CHECK_MS = 1000;
const MINUTE_MS = 60_000;
const ANNOUNCED_BEFORE_MS = 5 * MINUTE_MS;
const SHOWN_MS = 10_000;

/** When the call began whose end has been announced. */
let announced = 0;

/** A person who holds the phone to the ear feels it. */
function announceEnd(since: number): void {
  if (announced === since) return;
  announced = since;
  device.vibration.smallVibrate("callEnded");
  const how = { placement: "top", durationMs: SHOWN_MS } as const;
  showMessage(translateText("CALL_ENDS_SOON"), "neutral", how);
}

function endIfTooLong(): void {
  const since = runningCall()?.since;
  if (!since || checkFeatureAccess("specialCallingLimitations")) return;
  const left = since + globalState.singleActiveCallDuration * MINUTE_MS - steadyTime();
  if (left <= 0) hangUp();
  else if (left <= ANNOUNCED_BEFORE_MS) announceEnd(since);
}

/** Ends a call of either kind at the longest length that the server allows, and says so before. */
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
