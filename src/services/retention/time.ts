import { logFailure } from "@/core/debugLog";
import { device } from "@/device";
import { checkClock } from "../server/maintenance";

/**
 * To be asked before anything is erased for its age. A clock that is months ahead takes the server's
 * certificate for expired: there is a line and nobody answers, so the erasure waits for a later start.
 * Without a line this phone's clock has to do. Never rejects.
 */
export async function isTimeKnown(): Promise<boolean> {
  try {
    await checkClock();
    return true;
  } catch (error) {
    logFailure("Asking the time", error);
    return !device.network.isConnected();
  }
}
