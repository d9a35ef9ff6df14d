import { alertService } from "@/core/alerts";
import { corvelService } from "@/core/corvel";
import { emitModalData } from "@/core/modals";
import { translateText } from "@/core/texts";
import type { Typed } from "@/core/typed";

/** Offers the signed-in account's means of recovery. `onDone` gets the new PIN if one was chosen. */
export function recoverPin(onDone: (newPin?: Typed) => void): void {
  const user = corvelService.get();
  const means = {
    isRecoveryQuestion: Boolean(user.isRecoverySQAdded),
    isRecoveryPhrase: Boolean(user.isRecoveryPPAdded),
    isPassword: Boolean(user.isPsdChange),
  };
  if (!user.isRecoveryEmailAdded && !Object.values(means).includes(true)) {
    alertService.show(translateText("TO_RESET_PIN"));
    return;
  }
  emitModalData("ForgotPinModal", true, {
    ...means,
    phraseHint: "",
    yarvoNumber: user.userNumber ?? "",
    callback(newPin?: Typed) {
      emitModalData("ForgotPinModal", false);
      onDone(newPin);
    },
  });
}
