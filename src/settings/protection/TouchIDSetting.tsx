import { useRef } from "react";
import { useTouchID } from "@/account/lock/useTouchID";
import { proveByPin } from "@/account/overlays/biometricGate";
import { alertService } from "@/core/alerts";
import { prefs } from "@/core/prefs";
import { translateText } from "@/core/texts";
import {
  checkFaceIDPermission,
  showTouchIdNotConfiguredPrompt,
} from "@/services/security/biometricPrompts";
import { Block } from "@/ui/kit/rows/SettingListItem";
import { AccountSwitch } from "../page/AccountSwitch";
import { SettingPage } from "../page/SettingPage";

const USES = [
  {
    mode: "forUnlock",
    text: "APP_UNLOCK",
    detail: "APP_UNLOCK_TEXT",
    stored: prefs.isBiometricEnabledForUnlock,
  },
  {
    mode: "forLogin",
    text: "APP_LOGIN",
    detail: "APP_LOGIN_TEXT",
    stored: prefs.isBiometricEnabledForLogin,
  },
] as const;
type Use = (typeof USES)[number];

/** The two uses of the phone's own check of its owner. They hold for every account on it. */
export function TouchIDSetting() {
  const { touchIdData, deviceBiometricSettings, toggleDeviceBioMetricSettings } = useTouchID();
  const hasProvenHimself = useRef(false);
  const isFace = touchIdData.supportedType === "FaceID";
  const method = translateText(isFace ? "FACE_ID" : "TOUCH_ID");
  const shown = {
    forUnlock: deviceBiometricSettings.isEnbaledForUnlock,
    forLogin: deviceBiometricSettings.isEnabledForLogin,
  };

  async function change({ mode, text, stored }: Use, isOn: boolean): Promise<void> {
    if (touchIdData.isNotEnrolled) return showTouchIdNotConfiguredPrompt(touchIdData);
    const question = {
      title: translateText("TURN_OFF_METHOD", method),
      message: translateText("TURN_OFF_METHOD_FOR", method, translateText(text)),
      confirmText: translateText("YES"),
      cancelText: translateText("NO"),
    };
    if (!isOn && !(await alertService.ask(question))) return;
    const { status } = await checkFaceIDPermission(hasProvenHimself.current);
    if (status !== "ok") {
      const isPinChosen = await alertService.ask({
        message: translateText("NOT_RECOGNISED"),
        confirmText: translateText("USE_YOUR_PIN"),
      });
      if (isPinChosen) proveByPin();
      return;
    }
    hasProvenHimself.current = true;
    prefs.supportedBiometric.set(touchIdData.supportedType);
    await stored.save(isOn);
    toggleDeviceBioMetricSettings(mode, isOn);
  }

  return (
    <SettingPage
      title={isFace ? "FACE_ID" : "TOUCH_ID"}
      icon={isFace ? "FaceID" : "Fingerprint"}
      lead="BIOMETRICS_LEAD"
    >
      {USES.map((use) => (
        <Block key={use.mode} note={translateText(use.detail)}>
          <AccountSwitch
            text={translateText(use.text)}
            isOn={shown[use.mode]}
            change={(isOn) => change(use, isOn)}
          />
        </Block>
      ))}
    </SettingPage>
  );
}
