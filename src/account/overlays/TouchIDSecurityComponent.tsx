/*
 * Covers the app until its owner is proved by the phone's biometrics or goes on to the PIN. The
 * tile and the large button start the same prompt. `onTouchIdPress` and `proveByPin` lower the
 * flag `showedFaceID` themselves, so nothing here closes the cover.
 */
import { inBackground } from "@/core/debugLog";
import { translateText } from "@/core/texts";
import { AppButton } from "@/ui/kit/buttons/AppButton";
import { TextButton } from "@/ui/kit/buttons/TextButton";
import { Screen } from "@/ui/kit/frame/Screen";
import { Icon } from "@/ui/kit/icons/Icon";
import { Logo } from "@/ui/kit/marks/Brand";
import { LockCover } from "../lock/LockCover";
import { useTouchID } from "../lock/useTouchID";
import { onTouchIdPress, proveByPin } from "./biometricGate";
import styles from "./overlays.module.css";

function TouchIDSecurityView() {
  // Any other type, or none, is shown as a fingerprint.
  const isFace = useTouchID().touchIdData.supportedType === "FaceID";
  // Can be pressed again after a refusal, as `onTouchIdPress` leaves the cover up for any status
  // but `ok`.
  const prompt = () => inBackground("Asking for biometrics", onTouchIdPress());
  return (
    <Screen background="lock" className={styles.page}>
      <Logo size={54} className={styles.logo} />
      <div className={styles.middle}>
        <h1 data-testid="registerNumber_Text_2">{translateText("YARVO_IS_LOCKED")}</h1>
        <button type="button" className={styles.tile} onClick={prompt}>
          <Icon name={isFace ? "FaceID" : "Fingerprint"} size={60} />
          {translateText(isFace ? "FACE_ID" : "TOUCH_ID")}
        </button>
        <AppButton onClick={prompt}>
          {translateText(isFace ? "UNLOCK_WITH_FACE" : "UNLOCK_WITH_FINGERPRINT")}
        </AppButton>
        <TextButton onClick={proveByPin}>{translateText("USE_YOUR_PIN")}</TextButton>
      </div>
    </Screen>
  );
}

export function TouchIDSecurityComponent() {
  return (
    <LockCover
      flag="showedFaceID"
      label={translateText("YARVO_IS_LOCKED")}
      data-testid="biometricGate"
    >
      <TouchIDSecurityView />
    </LockCover>
  );
}
