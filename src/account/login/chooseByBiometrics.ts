import { plainAlerts } from "@/core/alerts";
import { navigationEmit, Screens } from "@/core/navigation";
import { translateText } from "@/core/texts";
import {
  checkFaceIDPermission,
  showTouchIdNotConfiguredPrompt,
} from "@/services/security/biometricPrompts";
import { getBiometricSupportData } from "@/services/security/biometrics";
import { getOfferedAccounts } from "@/services/session/rememberedList";
import { openAccount } from "../switch/openAccount";

export interface BiometricChoice {
  /** Prompts also while biometric login is switched off. */
  useFaceTouchId?: boolean;
  /** Prompts as well, and always leads to the list. */
  isForRecoveryScreen?: boolean;
}

/** Lets the phone's owner, once recognised, pick one of the accounts that it remembers. */
export async function chooseByBiometrics(choice: BiometricChoice = {}): Promise<void> {
  const { touchIdData, deviceBiometricSettings } = await getBiometricSupportData();
  const [first, ...others] = getOfferedAccounts();
  const isInsisted = choice.useFaceTouchId || choice.isForRecoveryScreen;
  if (!isInsisted && !(deviceBiometricSettings.isEnabledForLogin && first)) {
    const method = translateText(touchIdData.supportedType === "FaceID" ? "FACE_ID" : "TOUCH_ID");
    return plainAlerts.show(translateText("BIOMETRIC_TEXT_FOR_SETTING_DISABLED", method));
  }
  if (touchIdData.isNotEnrolled) {
    // To set it up would help nobody on a phone that has no account to show.
    if (first) showTouchIdNotConfiguredPrompt(touchIdData);
    else plainAlerts.show(translateText("NO_QUON_FOUND"));
    return;
  }
  if ((await checkFaceIDPermission()).status !== "ok") return;

  if (choice.isForRecoveryScreen && !first) plainAlerts.show(translateText("NO_QUON_FOUND"));
  else if (first && others.length === 0 && !choice.isForRecoveryScreen) openAccount(first);
  else {
    const params = { isRecognised: true };
    navigationEmit({ type: "navigate", routeName: Screens.AccountSelection, params });
  }
}
