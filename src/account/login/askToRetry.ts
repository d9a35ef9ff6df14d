import { plainAlerts } from "@/core/alerts";
import { watchLeaving } from "@/core/async/lateReplies";
import { translateText } from "@/core/texts";

export function askToRetry(message: string): Promise<boolean> {
  return plainAlerts.ask({ title: "Yarvo", message, confirmText: translateText("TRY_AGAIN") });
}

/**
 * Asks whether to send again what was typed: a full row of PIN boxes has no button for that. A
 * person who finds the question on a phone that was left can't answer it with another's PIN.
 */
export async function askToSendAgain(message: string): Promise<boolean> {
  const hasLeft = watchLeaving();
  return (await askToRetry(message)) && !hasLeft();
}
