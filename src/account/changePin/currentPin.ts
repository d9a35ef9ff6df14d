import { apiService } from "@/api";
import { failureText } from "@/api/refusalText";
import { logFailure } from "@/core/debugLog";
import { translateText } from "@/core/texts";
import { createHash } from "@/wire/digest";
import { serverLockoutText } from "../login/flow/refusals";

/**
 * Why what was typed doesn't pass for the present PIN. The server judges it, and counts: somebody who was
 * handed the unlocked phone could otherwise try them all.
 */
export async function currentPinProblem(pin: string): Promise<string | undefined> {
  try {
    const reply = await apiService.verifyPin({ pin: await createHash(pin) });
    const lockout = reply.status === "error" && serverLockoutText(reply.data);
    if (lockout) return lockout;
    return reply.status === "ok" && !reply.data.rpin ? undefined : translateText("ALERT19");
  } catch (error) {
    logFailure("Checking the present PIN", error);
    return failureText(error);
  }
}
