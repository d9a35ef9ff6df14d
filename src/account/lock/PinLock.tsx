/*
 * Joins the lock's cover to its screen. Both get the same isChatComing, so the cover stays for as
 * long as the screen shows itself at work.
 */
import { useId } from "react";
import { translateText } from "@/core/texts";
import { LockCover } from "./LockCover";
import { PinLockScreen } from "./PinLockScreen";
import { useIsChatComing } from "./tappedChat";

/** Mounted once for the whole run. */
export function PinLock() {
  const isChatComing = useIsChatComing();
  // The cover's describedBy must match the id the screen gives its account pill.
  const accountId = useId();
  return (
    <LockCover
      flag="showedPinModal"
      isKept={isChatComing}
      label={translateText("APP_LOCKED")}
      describedBy={accountId}
      data-testid="pinComponent_AnimatedView_1"
    >
      <PinLockScreen accountId={accountId} isChatComing={isChatComing} />
    </LockCover>
  );
}
