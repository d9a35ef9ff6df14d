/*
 * Renders the control that starts the biometric way to the remembered accounts, as a row or as a
 * button, or renders nothing. What useTouchID reports picks the icon and the wording. The recovery
 * case returns ahead of the conditions that can hide the button. Both shapes share one press
 * handler, which leaves the prompts, alerts and navigation to chooseByBiometrics.
 */
import { inBackground } from "@/core/debugLog";
import { globalState } from "@/core/globalState";
import { translateText } from "@/core/texts";
import { getOfferedAccounts } from "@/services/session/rememberedList";
import { AppButton } from "@/ui/kit/buttons/AppButton";
import { Icon, type IconName } from "@/ui/kit/icons/Icon";
import { useTouchID } from "../lock/useTouchID";
import styles from "../switch/switch.module.css";
import { chooseByBiometrics } from "./chooseByBiometrics";

interface OptionProps {
  onOptionPress: () => void;
  optionIcon: IconName;
  optionName: string;
}

function RecoverAccountOptionItem({ onOptionPress, optionIcon, optionName }: OptionProps) {
  return (
    <div className={styles.option} data-testid="chooseOption_View_7">
      <button type="button" className={styles.row} onClick={onOptionPress}>
        <span className={styles.disc} data-testid="chooseOption_View_8">
          <Icon name={optionIcon} />
        </span>
        <span className="grow" data-testid="chooseOption_Text_4">
          {optionName}
        </span>
        <span data-testid="chooseOption_View_9">
          <Icon name="arrow-forward" />
        </span>
      </button>
    </div>
  );
}

interface TouchIDLoginProps {
  /** The start page's form. */
  isFromInit?: boolean;
  /** A row among the ways of recovery, which is there whatever the login switch says. */
  isForRecoveryScreen?: boolean;
}

/** Leads to the remembered accounts once the phone has recognised its owner. */
export function TouchIDLogin({ isFromInit, isForRecoveryScreen }: TouchIDLoginProps) {
  const { touchIdData, deviceBiometricSettings } = useTouchID();
  // Whatever isn't "FaceID", a missing type included, gets the fingerprint icon and texts.
  const isFace = touchIdData.supportedType === "FaceID";
  const icon = isFace ? "FaceID" : "Fingerprint";
  // The flag has to go along: without it, chooseByBiometrics would heed the login switch, and
  // would open a sole remembered account directly instead of the list.
  const press = () =>
    inBackground("Logging in by biometrics", chooseByBiometrics({ isForRecoveryScreen }));

  // Stays above the checks below, which would drop the row. With no account remembered, a press
  // can still end in an alert.
  if (isForRecoveryScreen) {
    const name = translateText(isFace ? "USE_FACE" : "USE_FINGERPRINT");
    return <RecoverAccountOptionItem optionIcon={icon} optionName={name} onOptionPress={press} />;
  }
  const loginText = isFace ? "LOGIN_WITH_FACE" : "LOGIN_WITH_FINGERPRINT";
  const isOffered = deviceBiometricSettings.isEnabledForLogin && !globalState.isSwitchingAccount;
  // With an empty list, a press would only bring the alert about the disabled setting, even while
  // the switch is on.
  if (!isOffered || getOfferedAccounts().length === 0) return null;
  return (
    <div className={styles.biometric}>
      <AppButton compact variant="soft" iconName={icon} onClick={press}>
        {translateText(isFromInit ? "OTHER_ACCOUNTS" : loginText)}
      </AppButton>
    </div>
  );
}
