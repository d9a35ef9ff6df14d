import { useEffectEvent, useLayoutEffect, useRef, useState } from "react";
import { isCoverShown } from "@/core/appLock";
import { changeToTell } from "@/core/changedPin";
import { EListners } from "@/core/channels";
import { corvelService } from "@/core/corvel";
import { inBackground } from "@/core/debugLog";
import { currentEarlyPad, type EarlyPad, takeOverEarlyPad } from "@/core/earlyPad";
import { globalState } from "@/core/globalState";
import { hurryStart } from "@/core/state/startedUp";
import { translateText } from "@/core/texts";
import type { Typed } from "@/core/typed";
import { handlePinCallback } from "@/services/lock/entries";
import { leaveDecoy } from "@/services/lock/lock";
import { getDontAskChoice } from "@/services/security/dontAsk";
import { warningOnRecord } from "@/services/security/guesses";
import type { WrongAttemptInfo } from "@/services/security/lockouts";
import { takeLostFocus } from "@/ui/kit/layers/focus";
import { topLayerElement } from "@/ui/kit/layers/layerStack";
import { endAnimations } from "@/ui/kit/motion";
import { useLocalEvent } from "@/ui/kit/useLocalEvent";
import { AccountPill } from "./AccountPill";
import { keepLookOf } from "./keepLook";
import { LockedCall } from "./LockedCall";
import { PinPanel, type PinPanelHandle } from "./PinPanel";
import { PinScreen } from "./PinScreen";
import { recoverPin } from "./recoverPin";
import { catchSurplusDigits } from "./surplusDigits";
import { useWhenLeft } from "./useWhenLeft";

/** What opens the chats may be slow to load, and the lock says that it is at work. */
const LONGEST_ON_EARLY_PAD_MS = 3000;

/** The PIN that is expected: its length, and the app in which it was changed if that was elsewhere. */
function expectedPin() {
  const change = changeToTell();
  const changedIn = change?.changedPinBy === "yarvo" ? "Yarvo" : "VEMMO";
  return {
    length: globalState.digitPin,
    changedIn: change ? changedIn : "",
    /** The owner's own PIN will do as well. */
    mayBeOfOtherLength: Boolean(corvelService.get().isPinUnconfirmed),
  };
}

const looksAsEver = ({ changedIn, mayBeOfOtherLength }: ReturnType<typeof expectedPin>) =>
  !changedIn && !mayBeOfOtherLength;

interface PinLockScreenProps {
  /** Of what says whose PIN is asked for. */
  accountId: string;
  /** The PIN was right, and what it leads to is still being drawn. */
  isChatComing: boolean;
}

export function PinLockScreen({ accountId, isChatComing }: PinLockScreenProps) {
  // Taken once: neither a sign-out nor the kind of PIN entered may change the screen as it leaves.
  const [user] = useState(() => {
    const { userName, userNumber, imageUrl, thumbLocalUrl } = corvelService.get();
    return { userName, userNumber, imageUrl, thumbLocalUrl };
  });
  const [expected, setExpected] = useState(expectedPin);
  const [wrongAttempt, setWrongAttempt] = useState<WrongAttemptInfo | undefined>(warningOnRecord);
  /** How many digits show while the lock is at work and takes none. */
  const [heldDigits, setHeldDigits] = useState<number>();
  const panel = useRef<PinPanelHandle>(null);
  const screen = useRef<HTMLDivElement>(null);
  const [earlyPad] = useState(currentEarlyPad);
  /** A PIN that was typed whole on the early pad is judged while that still shows. Mostly it is right. */
  const [isDrawn, setDrawn] = useState(
    () => !looksAsEver(expected) || !earlyPad?.isFull(expected.length),
  );

  const refreshExpected = () => setExpected(expectedPin());
  useLocalEvent(EListners.pinUpdatedFromVemmo, refreshExpected);

  function showAtWork(digits: number): void {
    setHeldDigits(digits);
    setDrawn(true);
  }
  // The early pad would keep the browser from drawing what comes.
  if (isChatComing && (!isDrawn || heldDigits === undefined)) showAtWork(expected.length);
  // Whoever comes back has typed nothing yet, and the early pad can't say that it has to wait.
  useWhenLeft(() => {
    if (!isDrawn || heldDigits) showAtWork(0);
  });

  const judgeEarly = useEffectEvent((pad: EarlyPad) => {
    void submit(pad.take(), getDontAskChoice());
    const stop = catchSurplusDigits(pad.element, pad.remove);
    const limit = setTimeout(() => showAtWork(expected.length), LONGEST_ON_EARLY_PAD_MS);
    return () => {
      clearTimeout(limit);
      stop();
      pad.remove();
    };
  });
  const appear = useEffectEvent(() => {
    earlyPad?.giveWay(expected.length, (key) => panel.current?.press(key));
    // Nothing under the early pad could take the focus.
    takeLostFocus(topLayerElement() ?? null);
    // The early pad has shown these dots already, so their animations end at once.
    queueMicrotask(() => endAnimations(screen.current));
    return catchSurplusDigits(screen.current);
  });
  useLayoutEffect(() => {
    takeOverEarlyPad();
    return isDrawn || !earlyPad ? appear() : judgeEarly(earlyPad);
  }, [isDrawn, earlyPad]);

  function goOnAfterRecovery(newPin?: string): void {
    refreshExpected();
    if (newPin) setWrongAttempt(undefined);
  }

  async function recover(): Promise<void> {
    await hurryStart();
    if (await leaveDecoy()) recoverPin(goOnAfterRecovery);
  }

  async function submit(pin: Typed, dontAsk: boolean): Promise<void> {
    if (looksAsEver(expected)) keepLookOf(screen.current, expected.length);
    const outcome = await handlePinCallback(pin, dontAsk);
    setWrongAttempt(outcome.wrongAttempt);
    // A sign-out or a failed start may have taken the lock away.
    if (outcome.isAccepted || !isCoverShown("showedPinModal")) return;
    panel.current?._clearPin();
    setHeldDigits(undefined);
    setDrawn(true);
  }

  async function signOut(): Promise<void> {
    await hurryStart();
    const { signOutOfLock } = await import("./waysOut");
    await signOutOfLock(() => setHeldDigits(0));
  }

  if (!isDrawn) return null;
  return (
    <PinScreen ref={screen} data-testid="pinComponent_View_1">
      <LockedCall />
      <PinPanel
        ref={panel}
        pinLength={expected.length}
        showPinOptions={expected.mayBeOfOtherLength}
        pinCallback={submit}
        heldDigits={heldDigits}
        wrongAttempt={wrongAttempt}
        signOut={() => inBackground("Signing out", signOut())}
        hideForgotPin
        forceForgotPinCallback={() => inBackground("Recovering the PIN", recover())}
      >
        <AccountPill id={accountId} user={user} />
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
