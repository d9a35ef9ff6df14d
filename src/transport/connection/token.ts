import { apiService } from "@/api";
import { RefusalError, refusalCode } from "@/api/errors";
import { corvelService } from "@/core/corvel";
import { inBackground } from "@/core/debugLog";
import { transportPorts } from "../ports";

/** The account is gone. */
const FORGOTTEN = "user_not_found";
/** Servers of earlier releases have a word of their own for a device that they don't know. */
const REFUSED = ["invalid-creds", "device_unknown"];
/** A linked device then erases the account, and the server may only have started without its data. */
const PATIENCE_MS = 8000;

let forgotten: { password: unknown; since: number } | undefined;

function isStillForgotten(password: unknown): boolean {
  const now = performance.now();
  if (!forgotten || forgotten.password !== password) forgotten = { password, since: now };
  return now - forgotten.since >= PATIENCE_MS;
}

/**
 * Trying on would leave the phone "connecting" for ever. If the PIN or password was changed elsewhere it leaves at
 * once, or whoever has found it could take it off the line again and go on with the old PIN. What this very phone is
 * changing isn't refused: the renewal has tried the new password too, or that is stored by now.
 */
function giveUpIfFinal(error: unknown, password: unknown): void {
  const code = error instanceof RefusalError ? String(refusalCode(error.data)) : "";
  const isForgotten = code === FORGOTTEN;
  if (!isForgotten && !REFUSED.includes(code)) return;
  if (password !== corvelService.get().password) return;
  if (isForgotten && !isStillForgotten(password)) return;
  forgotten = undefined;
  inBackground("Leaving an ended session", transportPorts.leaveEndedSession({ isForgotten }));
}

/** Calls that overlap share one request. */
export async function refreshToken(): Promise<void> {
  await apiService.setAPIInstance();
  const { password } = corvelService.get();
  try {
    await apiService.getAuthToken(true);
    forgotten = undefined;
  } catch (error) {
    giveUpIfFinal(error, password);
    throw error;
  }
}
