import { device } from "@/device";
import { checkSixDigit } from "@/services/lock/lock";

const LOOKS_EVERY_MS = 1000;
/** No page is busy for so long. */
const ASLEEP_MS = 60_000;

/**
 * A computer may sleep with the app in view, and not every browser tells the page. Whoever wakes it may be anybody. A
 * clock that was set ahead looks the same.
 */
export function watchSleep(): void {
  let lastLook = Date.now();
  function look(): void {
    const hasSlept = Date.now() - lastLook > ASLEEP_MS;
    lastLook = Date.now();
    if (hasSlept && device.appState.current() === "active") checkSixDigit();
  }
  setInterval(look, LOOKS_EVERY_MS);
  // A hidden page has stood still as well. By now it is locked, or had no need to be.
  device.appState.onChange(() => {
    lastLook = Date.now();
  });
}
