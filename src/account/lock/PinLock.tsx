import { translateText } from "@/core/texts";
import { LockCover } from "./LockCover";
import { PinLockScreen } from "./PinLockScreen";

/** Mounted once for the whole run. */
export function PinLock() {
  return (
    <LockCover
      flag="showedPinModal"
      label={translateText("APP_LOCKED")}
      data-testid="pinComponent_AnimatedView_1"
    >
      <PinLockScreen />
    </LockCover>
  );
}
