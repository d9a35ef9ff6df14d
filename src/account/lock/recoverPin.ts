import { plainAlerts } from "@/core/alerts";
import { corvelService } from "@/core/corvel";
import { emitModalData } from "@/core/modals";
import { translateText } from "@/core/texts";
import type { Typed } from "@/core/typed";

function ownMeans() {
  const user = corvelService.get();
  return {
    isRecoveryEmail: Boolean(user.isRecoveryEmailAdded),
    isRecoveryQuestion: Boolean(user.isRecoverySQAdded),
    isRecoveryPhrase: Boolean(user.isRecoveryPPAdded),
    isPassword: Boolean(user.isPsdChange),
  };
}

/** Whether the signed-in account outlasts a forgotten PIN. */
export const canRecoverPin = (): boolean => Object.values(ownMeans()).includes(true);

/** Offers the signed-in account's means of recovery. `onDone` gets the new PIN if one was chosen. */
export function recoverPin(onDone: (newPin?: Typed) => void): void {
  if (!canRecoverPin()) {
    plainAlerts.show(translateText("TO_RESET_PIN"));
    return;
  }
  emitModalData("ForgotPinModal", true, {
    ...ownMeans(),
    phraseHint: "",
    yarvoNumber: corvelService.get().userNumber ?? "",
    callback(newPin?: Typed) {
      emitModalData("ForgotPinModal", false);
      onDone(newPin);
    },
  });
}
