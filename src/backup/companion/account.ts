/*
 * Asks the companion app to check an account and then polls the setting for its answer, with a
 * refusal, an error and silence each turned into a result and not thrown.
 */
import { delay } from "@/core/async/deadline";
import { logFailure } from "@/core/debugLog";
import { backupPrefs } from "@/core/prefs/backupPrefs";
import { device } from "@/device";

const POLL_MS = 200;
const LIMIT_MS = 4000;

export type CompanionAccount = "not-applicable" | "not-installed" | "no-reply" | "ok" | "mismatch";

/** Whether the companion app is signed in to the same account. It answers through a setting. */
export async function checkVemmoQuon(account: string): Promise<CompanionAccount> {
  if (!account) return "not-applicable";
  const status = backupPrefs.vemmoQuonStatus.of(account);
  // An answer left from an earlier check would otherwise pass for the reply to this one.
  status.remove();
  try {
    const asked = await device.companion.requestVemmoQuonCheck(account);
    if (asked.status === "failed") {
      return asked.data === "not_installed" ? "not-installed" : "no-reply";
    }
  } catch (error) {
    logFailure("Asking the companion app for its account", error);
    return "no-reply";
  }
  // The setting is read before each wait and a last time at 4000 ms, which makes 21 reads at most.
  for (let waited = 0; ; waited += POLL_MS) {
    const answer = status.get();
    if (answer === "ok" || answer === "mismatch") return answer;
    if (waited >= LIMIT_MS) return "no-reply";
    await delay(POLL_MS);
  }
}
