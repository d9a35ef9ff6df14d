import { apiService } from "@/api";
import { RefusalError, refusalCode } from "@/api/errors";
import { corvelService } from "@/core/corvel";
import { inBackground } from "@/core/debugLog";
import { transportPorts } from "../ports";

/** The device was forgotten, or the account is gone. */
const FORGOTTEN = ["device_unknown", "user_not_found"];
/** Or the PIN or password was changed elsewhere. */
const FINAL_REFUSALS = ["invalid-creds", ...FORGOTTEN];
/** Time enough to store a password that this very phone is changing. */
const PATIENCE_MS = 8000;

let refused: { password: unknown; since: number } | undefined;

/** Trying on would leave the phone "connecting" for ever. */
function giveUpIfFinal(error: unknown, password: unknown): void {
  const code = error instanceof RefusalError ? String(refusalCode(error.data)) : "";
  if (!FINAL_REFUSALS.includes(code)) return;
  if (password !== corvelService.get().password) return;
  if (!refused || refused.password !== password) refused = { password, since: Date.now() };
  if (Date.now() - refused.since < PATIENCE_MS) return;
  refused = undefined;
  const isForgotten = FORGOTTEN.includes(code);
  inBackground("Leaving an ended session", transportPorts.leaveEndedSession({ isForgotten }));
}

/** Calls that overlap share one request. */
export async function refreshToken(): Promise<void> {
  await apiService.setAPIInstance();
  const { password } = corvelService.get();
  try {
    await apiService.getAuthToken(true);
    refused = undefined;
  } catch (error) {
    giveUpIfFinal(error, password);
    throw error;
  }
}
