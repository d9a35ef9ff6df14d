/*
 * Offers two switches for the phone's biometric check, one for unlocking the app and one for
 * logging in. A change needs an enrolled biometric, a confirmation when switching off, and
 * recognition of the owner; then the preference is saved, and only after that does the shown state
 * change. When recognition fails, the PIN can lead to setting up a new passkey. A ref remembers a
 * successful recognition so that further changes can rely on it.
 */
import { useRef } from "react";
import { useTouchID } from "@/account/lock/useTouchID";
import { askForPin } from "@/account/ownerHere/askForPin";
import { alertService } from "@/core/alerts";
import { isConcealing } from "@/core/appLock";
import { watchLeaving } from "@/core/async/lateReplies";
import { inBackground, logFailure } from "@/core/debugLog";
import { navigationEmit } from "@/core/navigation";
import { prefs } from "@/core/prefs";
import { translateText } from "@/core/texts";
import { device } from "@/device";
import {
  checkFaceIDPermission,
  showTouchIdNotConfiguredPrompt,
} from "@/services/security/biometricPrompts";
import { Block } from "@/ui/kit/rows/SettingListItem";
import { AccountSwitch } from "../page/AccountSwitch";
import { tellNotSaved } from "../page/changeSetting";
import { SettingPage } from "../page/SettingPage";

/**
 * `mode` ties an entry to its key in `shown` and to the hook's toggle, and `stored` is the
 * preference that keeps the choice.
 */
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

/** For whoever has deleted it from the phone. Only the real PIN proves the owner. */
async function offerNewPasskey(): Promise<void> {
  const isWanted = await alertService.ask({
    title: translateText("NEW_PASSKEY"),
    message: translateText("NEW_PASSKEY_TEXT"),
    confirmText: translateText("SET_UP_AGAIN"),
    cancelText: translateText("NOT_NOW"),
  });
  if (!isWanted) return;
  // Concealment is checked just before the passkey is touched, so in that state nothing is
  // forgotten and the not-saved message appears.
  if (isConcealing()) return tellNotSaved();
  // The old passkey has to be gone before the check runs, or the check could still meet it.
  await device.biometrics.forgetBiometric();
  await checkFaceIDPermission();
}

function renewPasskey(): void {
  // The current screen is left before the question about a new passkey appears.
  navigationEmit({ type: "goback" });
  inBackground("Renewing the passkey", offerNewPasskey());
}

/** The two uses of the phone's own check of its owner. They hold for every account on it. */
export function TouchIDSetting() {
  const { touchIdData, deviceBiometricSettings, toggleDeviceBioMetricSettings } = useTouchID();
  /** Whoever was recognised once may change several, until he leaves the app. */
  const isProven = useRef<() => boolean>(() => false);
  const isFace = touchIdData.supportedType === "FaceID";
  const method = translateText(isFace ? "FACE_ID" : "TOUCH_ID");
  const shown = {
    forUnlock: deviceBiometricSettings.isEnbaledForUnlock,
    forLogin: deviceBiometricSettings.isEnabledForLogin,
  };

  async function change({ mode, text, stored }: Use, isOn: boolean): Promise<void> {
    // Without an enrolled biometric neither direction goes further, not even switching off.
    if (touchIdData.isNotEnrolled) return showTouchIdNotConfiguredPrompt(touchIdData);
    const question = {
      title: translateText("TURN_OFF_METHOD", method),
      message: translateText("TURN_OFF_METHOD_FOR", method, translateText(text)),
      confirmText: translateText("YES"),
      cancelText: translateText("NO"),
    };
    // Only switching off is confirmed; for switching on, the question is built but not asked.
    if (!isOn && !(await alertService.ask(question))) return;
    // The first change passes false. If unlocking is then followed by login without leaving the
    // app, the second change passes true.
    const { status } = await checkFaceIDPermission(isProven.current());
    if (status !== "ok") {
      const isPinChosen = await alertService.ask({
        message: translateText("NOT_RECOGNISED"),
        confirmText: translateText("USE_YOUR_PIN"),
      });
      // Choosing the PIN doesn't complete this change: it leads to the passkey offer, and the
      // switch stays as it was.
      if (isPinChosen) askForPin(renewPasskey);
      return;
    }
    // Each success starts a new watch, and the proof lapses by itself once that watch reports
    // leaving.
    const hasLeft = watchLeaving();
    isProven.current = () => !hasLeft();
    prefs.supportedBiometric.set(touchIdData.supportedType);
    try {
      await stored.save(isOn);
    } catch (error) {
      // The value before was the opposite of the one wanted, so a failed save of true is put back
      // to false.
      stored.set(!isOn);
      logFailure("Changing a use of the phone's check", error);
      // The switches are the phone's own, so a decoy is told the same.
      alertService.show(translateText("SETTINGS_NOT_SAVED"));
      return;
    }
    // A failed save has returned above, so the switches move only for a choice that was stored.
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
