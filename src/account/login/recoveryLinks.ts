import { alertService } from "@/core/alerts";
import { navigationEmit, Screens } from "@/core/navigation";
import { translateText } from "@/core/texts";
import type { FoundAccount } from "./flow/accountCheck";

/** The page of the forgot-password pager that offers the means of recovery. */
const RECOVERY_CHOICE_PAGE = 2;

export function onForgotPinFromLogin(
  { userNumber, recovery }: FoundAccount,
  pinChangedCallback: (pin?: string) => void,
): void {
  const means = {
    isRecoveryEmail: recovery.isRecoveryE,
    isRecoveryQuestion: recovery.isRecoveryQ,
    isRecoveryPhrase: recovery.isRecoveryP,
    isPassword: recovery.isPsdChange,
  };
  if (!Object.values(means).includes(true)) {
    alertService.show(translateText("TO_RESET_PIN"));
    return;
  }
  const params = {
    ...means,
    isReversePinEnabled: recovery.isReverseS,
    phraseHint: recovery.phraseHint,
    yarvoNumber: userNumber,
    pinChangedCallback,
  };
  navigationEmit({ type: "navigate", routeName: Screens.forgotPin, params });
}

export function onForgotPassword(
  onPasswordChangeSuccess: (userNumber: string, newPassword: string) => void,
): void {
  const params = { initialSwiperIndex: RECOVERY_CHOICE_PAGE, onPasswordChangeSuccess };
  navigationEmit({ type: "navigate", routeName: Screens.forgotPassword, params });
}
