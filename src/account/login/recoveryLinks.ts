/*
 * Leads from the login to the screens that reset a PIN or a password, taking along the account's
 * number and the callbacks that report the change.
 */
import { plainAlerts } from "@/core/alerts";
import { navigationEmit, type ParamsOfRoute, Screens } from "@/core/navigation";
import { translateText } from "@/core/texts";
import type { FoundAccount } from "./flow/accountCheck";

export function onForgotPinFromLogin(
  { userNumber, recovery }: FoundAccount,
  callbacks: Pick<ParamsOfRoute<"forgotPin">, "pinChangedCallback" | "passwordChangedCallback">,
): void {
  const means = {
    isRecoveryEmail: recovery.isRecoveryE,
    isRecoveryQuestion: recovery.isRecoveryQ,
    isRecoveryPhrase: recovery.isRecoveryP,
    isPassword: recovery.isPsdChange,
  };
  // Only a strict `true` counts, so means that are all false or undefined end in the alert, with
  // no navigation and no callback called. One `true` is enough to go on.
  if (!Object.values(means).includes(true)) {
    plainAlerts.show(translateText("TO_RESET_PIN"));
    return;
  }
  const params = {
    ...means,
    phraseHint: recovery.phraseHint,
    yarvoNumber: userNumber,
    ...callbacks,
  };
  navigationEmit({ type: "navigate", routeName: Screens.forgotPin, params });
}

/** The number isn't asked for again: a password of another account would count as a wrong guess. */
export function onForgotPassword(
  { userNumber }: Pick<FoundAccount, "userNumber">,
  onChanged: (newPassword?: string) => void,
): void {
  const params = {
    initialSwiperIndex: 2,
    defaultQuon: userNumber,
    // Drops the first argument, so `onChanged` gets just the new password, which may be undefined.
    onPasswordChangeSuccess: (_: string, newPassword?: string) => onChanged(newPassword),
  } as const;
  navigationEmit({ type: "navigate", routeName: Screens.forgotPassword, params });
}
