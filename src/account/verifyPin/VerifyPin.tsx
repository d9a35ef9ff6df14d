import { useEffect, useLayoutEffect, useRef, useState } from "react";
import { plainAlerts } from "@/core/alerts";
import { watchLeaving } from "@/core/async/lateReplies";
import { corvelService, useOwnRecord } from "@/core/corvel";
import { inBackground } from "@/core/debugLog";
import { currentEarlyPad, takeOverEarlyPad } from "@/core/earlyPad";
import { globalState } from "@/core/globalState";
import type { HomeParams } from "@/core/navigation";
import { translateText } from "@/core/texts";
import type { Typed } from "@/core/typed";
import { hideYarvoSplash } from "@/services/device/surface";
import { asOnRecord, wrongAttemptInfo } from "@/services/security/lockouts";
import { followServer } from "@/services/session/serverCopy";
import { Spinner } from "@/ui/kit/layers/Spinner";
import { endAnimations } from "@/ui/kit/motion";
import { useBusy } from "@/ui/kit/useBusy";
import { useLeave } from "@/ui/shell/navigation/place";
import type { ScreenProps } from "@/ui/shell/navigation/screenProps";
import { LockedCall } from "../lock/LockedCall";
import { PinPanel, type PinPanelHandle } from "../lock/PinPanel";
import { PinScreen } from "../lock/PinScreen";
import { recoverPin } from "../lock/recoverPin";
import { sendTyped } from "../login/askToRetry";
import { LoginHeader } from "../login/LoginHeader";
import { PinPrompt } from "../login/pages/PinPrompt";
import { useOwnerHere } from "../ownerHere/BehindPin";
import { ProvePin } from "../ownerHere/ProvePin";
import { checkPin } from "./checkPin";

interface VerifyPinParams extends Omit<HomeParams, "screenName"> {
  /** The right PIN deletes the account. */
  isDeletingAccount?: boolean;
  /** The right PIN is only reported, to `localPinVerificationCallback`. */
  isLocalPinVerification?: boolean;
  localPinVerificationCallback?: (result: { status: "ok" }) => void;
  /** The page is the only screen, and offers to sign out. */
  screenName?: "init";
}

declare module "@/core/navigation" {
  interface RouteParams {
    verifyPin: VerifyPinParams | undefined;
  }
}

/** For a step of the open app that needs the PIN. */
function LocalCheck({ localPinVerificationCallback: report }: VerifyPinParams) {
  useOwnerHere();
  return <ProvePin onBack={useLeave()} onProven={() => report?.({ status: "ok" })} />;
}

/** For a sign-in, and for the account's deletion. */
function ServerCheck(params: VerifyPinParams) {
  const purpose = params.isDeletingAccount ? "deleteAccount" : "signIn";
  const isSignIn = purpose === "signIn";
  // Taken once, so that the page doesn't change while a sign-out takes it away.
  const [user] = useState(() => {
    const { userName, userNumber, imageUrl, thumbLocalUrl } = corvelService.get();
    return { userName, userNumber, imageUrl, thumbLocalUrl };
  });
  const [pinLength, setPinLength] = useState(globalState.digitPin);
  const [warning, setWarning] = useState(() =>
    asOnRecord(wrongAttemptInfo(corvelService.get().wrongCount ?? 0)),
  );
  const [isBusy, whileBusy] = useBusy();
  // Somebody else may have chosen the new PIN here, while the owner types his own, of another length.
  const { isPinUnconfirmed } = useOwnRecord();
  const panel = useRef<PinPanelHandle>(null);
  const screen = useRef<HTMLDivElement>(null);
  const leave = useLeave();

  useLayoutEffect(() => {
    // A start that goes on with a sign-in has shown a pad, and so may one after a kill.
    currentEarlyPad()?.giveWay(pinLength, (key) => panel.current?.press(key));
    takeOverEarlyPad();
    // That has shown these dots already.
    queueMicrotask(() => endAnimations(screen.current));
  }, [pinLength]);

  useEffect(() => {
    hideYarvoSplash();
    // The address for the second step may have changed since the record was stored.
    inBackground("Reading the account's details", followServer());
  }, []);

  async function submit(pin: Typed): Promise<void> {
    setWarning(asOnRecord);
    const verdict = await sendTyped(() => whileBusy(() => checkPin(pin, purpose)));
    if (verdict.kind === "accepted") return;
    if (verdict.kind === "refused") {
      if (!verdict.warning) plainAlerts.show(verdict.text);
      setWarning(verdict.warning);
    }
    panel.current?._clearPin();
  }

  function onForgotPin(): void {
    const hasLeft = watchLeaving();
    recoverPin((newPin) => {
      setPinLength(globalState.digitPin);
      // Whoever has come back meanwhile may be somebody else, and types it.
      if (newPin && !hasLeft()) void submit(newPin);
    });
  }

  return (
    <PinScreen ref={screen}>
      {isSignIn && <LockedCall />}
      {!isSignIn && leave && <LoginHeader isFloating onBack={leave} />}
      <PinPanel
        ref={panel}
        hideDontAsk
        reason={translateText("ENTER_VERIFICATION_PIN_THIS_ACCOUNT", pinLength)}
        hideForgotPin
        pinLength={pinLength}
        showPinOptions={isSignIn && Boolean(isPinUnconfirmed)}
        handlePinLengthChange={setPinLength}
        // Only this phone's own lock pauses after wrong PINs. Too many here sign out.
        wrongAttempt={warning && { ...warning, lockedTime: "" }}
        ScreenName={params.screenName}
        switchBacktoPreviousAccount={globalState.isSwitchingAccount}
        pinCallback={submit}
        forceForgotPinCallback={isSignIn ? onForgotPin : undefined}
      >
        <PinPrompt user={user} pinLength={pinLength} reason="" />
      </PinPanel>
      <Spinner isShownBelow visible={isBusy} textContent={translateText("PLEASE_WAIT")} />
    </PinScreen>
  );
}

export function VerifyPin({ params = {} }: ScreenProps<"verifyPin">) {
  return params.isLocalPinVerification ? <LocalCheck {...params} /> : <ServerCheck {...params} />;
}
