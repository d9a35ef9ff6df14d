import { failureText } from "@/api/refusalText";
import { showMessage } from "@/core/alerts";
import { logFailure } from "@/core/debugLog";

/** Runs what a person asked for, and tells them when it fails. */
export async function attempt(
  what: string,
  work: () => Promise<unknown>,
  explain = (error: unknown) => showMessage(failureText(error), "error"),
): Promise<void> {
  try {
    await work();
  } catch (error) {
    logFailure(what, error);
    explain(error);
  }
}
