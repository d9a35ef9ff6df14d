import { useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from "react";
import { EListners } from "@/core/channels";
import { corvelService } from "@/core/corvel";
import { inBackground } from "@/core/debugLog";
import { takeOverEarlyPad } from "@/core/earlyPad";
import { globalState } from "@/core/globalState";
import { whenStartedUp } from "@/core/state/startedUp";
import { translateText } from "@/core/texts";
import type { Typed } from "@/core/typed";
import { handlePinCallback } from "@/services/lock/entries";
import { leaveDecoy } from "@/services/lock/lock";
import type { WrongAttemptInfo } from "@/services/security/lockouts";
import { useLocalEvent } from "@/ui/kit/useLocalEvent";
import { AccountPill } from "./AccountPill";
import { keepLookOf } from "./keepLook";
import { LockedCall } from "./LockedCall";
import { PinPanel, type PinPanelHandle } from "./PinPanel";
import { PinScreen } from "./PinScreen";
import { recoverPin } from "./recoverPin";
import { catchSurplusDigits } from "./surplusDigits";

/** The PIN that is expected: its length, and the app in which it was changed if that was elsewhere. */
function expectedPin() {
  const changedIn = globalState.updatedPinValues?.changedPinBy === "yarvo" ? "Yarvo" : "VEMMO";
  return {
    length: globalState.digitPin,
    changedIn: globalState.isPinChanged ? changedIn : "",
    /** The owner's own PIN will do as well. */
    mayBeOfOtherLength: Boolean(corvelService.get().isPinUnconfirmed),
  };
}

function endAnimations(screen: HTMLElement | null): void {
  for (const animation of screen?.getAnimations({ subtree: true }) ?? []) {
    if (animation.effect?.getComputedTiming().endTime !== Infinity) animation.finish();
  }
}

export function PinLockScreen() {
  // Taken once: neither a sign-out nor the kind of PIN entered may change the screen as it leaves.
  const [user] = useState(() => {
    const { userName, userNumber, imageUrl, thumbLocalUrl } = corvelService.get();
    return { userName, userNumber, imageUrl, thumbLocalUrl };
  });
  const [expected, setExpected] = useState(expectedPin);
  const [wrongAttempt, setWrongAttempt] = useState<WrongAttemptInfo>();
  const [isSigningOut, setSigningOut] = useState(false);
  const panel = useRef<PinPanelHandle>(null);
  const screen = useRef<HTMLDivElement>(null);
  const isTakingOver = useRef(false);

  const refreshExpected = () => setExpected(expectedPin());
  useLocalEvent(EListners.pinUpdatedFromVemmo, refreshExpected);

  const takeOver = useEffectEvent(() => {
    isTakingOver.current = true;
    takeOverEarlyPad(expected.length, (key) => panel.current?.press(key));
    isTakingOver.current = false;
    // The early pad has shown these dots already, so their animations end at once.
    queueMicrotask(() => endAnimations(screen.current));
  });
  useLayoutEffect(() => takeOver(), []);
  useEffect(() => catchSurplusDigits(screen.current), []);

  function goOnAfterRecovery(newPin?: string): void {
    refreshExpected();
    if (newPin) setWrongAttempt(undefined);
  }

  async function recover(): Promise<void> {
    await whenStartedUp();
    if (await leaveDecoy()) recoverPin(goOnAfterRecovery);
  }

  async function submit(pin: Typed, dontAsk: boolean): Promise<void> {
    const looksAsEver = !expected.changedIn && !expected.mayBeOfOtherLength;
    // Whoever has typed all of it on the early pad has just seen that look, and waits for the chats.
    if (looksAsEver && !isTakingOver.current) keepLookOf(screen.current, expected.length);
    const outcome = await handlePinCallback(pin, dontAsk);
    setWrongAttempt(outcome.wrongAttempt);
    if (!outcome.isAccepted) panel.current?._clearPin();
  }

  async function signOut(): Promise<void> {
    await whenStartedUp();
    const { signOutOfLock } = await import("./waysOut");
    await signOutOfLock(() => setSigningOut(true));
  }

  return (
    <PinScreen ref={screen} data-testid="pinComponent_View_1">
      <LockedCall />
      <PinPanel
        ref={panel}
        pinLength={expected.length}
        showPinOptions={expected.mayBeOfOtherLength}
        pinCallback={submit}
        disabled={isSigningOut}
        wrongAttempt={wrongAttempt}
        signOut={() => inBackground("Signing out", signOut())}
        hideForgotPin
        forceForgotPinCallback={() => inBackground("Recovering the PIN", recover())}
      >
        <AccountPill user={user} />
        <div>
          <h1 data-testid="pinComponent_View_2">{translateText("ENTER_YOUR_PIN")}</h1>
          {expected.changedIn && (
            <p className="secondary">
              {translateText("PIN_CHANGED_FROM_TEXT", expected.changedIn)}
            </p>
          )}
        </div>
      </PinPanel>
    </PinScreen>
  );
}
