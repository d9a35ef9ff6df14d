import { alertService } from "@/core/alerts";
import { corvelService } from "@/core/corvel";
import { inBackground } from "@/core/debugLog";
import { translateText } from "@/core/texts";
import { getDontAskChoice } from "@/services/security/dontAsk";
import { stopSkippingPin } from "@/services/security/skipWindow";

/**
 * Where no lock appears nobody can enter a decoy PIN: a person who has just set one is offered the
 * lock at once.
 */
export async function offerLockForDecoy(): Promise<void> {
  if (!getDontAskChoice() && !corvelService.get().pinDisabled) return;
  const isWanted = await alertService.ask({
    title: translateText("DECOY_PIN"),
    message: translateText("DECOY_PIN_NEEDS_LOCK"),
    confirmText: translateText("ASK_FOR_PIN_EVERY_TIME"),
    cancelText: translateText("NOT_NOW"),
  });
  if (isWanted) inBackground("Asking for the PIN every time", stopSkippingPin());
}
