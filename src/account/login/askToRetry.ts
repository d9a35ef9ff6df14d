import { plainAlerts } from "@/core/alerts";
import { watchLeaving } from "@/core/async/lateReplies";
import { translateText } from "@/core/texts";

export function askToRetry(message: string): Promise<boolean> {
  return plainAlerts.ask({ title: "Yarvo", message, confirmText: translateText("TRY_AGAIN") });
}

interface Failed {
  kind: "failed";
  text: string;
}

const isFailed = (outcome: { kind: string }): outcome is Failed => outcome.kind === "failed";

/**
 * Sends what was just typed and, if that fails, asks whether to send it again: a full row of PIN boxes has no button for
 * that. Once the app was left, be it ahead of the question or amid it, a person who finds that can't answer it with
 * another's PIN.
 */
export async function sendTyped<Outcome extends { kind: string }>(
  send: () => Promise<Outcome>,
): Promise<Outcome> {
  const hasLeft = watchLeaving();
  const outcome = await send();
  const isWanted = isFailed(outcome) && (await askToRetry(outcome.text)) && !hasLeft();
  return isWanted ? sendTyped(send) : outcome;
}
