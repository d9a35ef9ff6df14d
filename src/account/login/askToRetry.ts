import { alertService } from "@/core/alerts";
import { translateText } from "@/core/texts";

/** A full row of PIN boxes has no button of its own to send it again. */
export function askToRetry(message: string): Promise<boolean> {
  return alertService.ask({ title: "Yarvo", message, confirmText: translateText("TRY_AGAIN") });
}
