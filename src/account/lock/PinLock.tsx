import { useState, useSyncExternalStore } from "react";
import { subscribeToLock } from "@/core/appLock";
import { globalState } from "@/core/globalState";
import { translateText } from "@/core/texts";
import { Cover } from "@/ui/kit/layers/Cover";
import { PinLockScreen } from "./PinLockScreen";

/** Mounted once for the whole run. It covers the app at once, and fades when the lock lifts. */
export function PinLock() {
  const isShown = useSyncExternalStore(subscribeToLock, () => globalState.showedPinModal);
  // A lock that comes back while the last one is still fading starts with empty boxes.
  const [turn, setTurn] = useState({ isShown, count: 0 });
  if (turn.isShown !== isShown) setTurn({ isShown, count: turn.count + Number(isShown) });

  return (
    <Cover
      key={turn.count}
      open={isShown}
      rank="lock"
      animation="none"
      label={translateText("APP_LOCKED")}
      data-testid="pinComponent_AnimatedView_1"
    >
      <PinLockScreen />
    </Cover>
  );
}
