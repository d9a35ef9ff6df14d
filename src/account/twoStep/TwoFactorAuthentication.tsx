import { useEffect, useState } from "react";
import { plainAlerts } from "@/core/alerts";
import { isCodeOwed, isConcealing, useIsConcealing } from "@/core/appLock";
import { watchAccount } from "@/core/async/lateReplies";
import { corvelService, useOwnRecord } from "@/core/corvel";
import { isSecondStepOwed } from "@/core/corvel/accountSettings";
import { globalState } from "@/core/globalState";
import type { HomeParams } from "@/core/navigation";
import { onLongAbsence } from "@/core/state/away";
import { withMainSpinner } from "@/services/device/spinner";
import { Screen } from "@/ui/kit/frame/Screen";
import { SettingHeaderComponent } from "@/ui/kit/frame/SettingHeaderComponent";
import type { ScreenProps } from "@/ui/shell/navigation/screenProps";
import { BehindPin } from "../ownerHere/BehindPin";
import { askForPinOfQuickLogin } from "../switch/switchBack";
import { CodePage } from "./CodePage";
import { mailFirstSignInCode, mailSignInCode, passSecondStep, turnBackFromCode } from "./codes";
import { SetUp } from "./SetUp";

declare module "@/core/navigation" {
  interface RouteParams {
    /** Opened by a sign-in, this screen is the second step; otherwise it sets that step up. */
    twoFactorVerification: HomeParams | undefined;
  }
}

/** The page says that a code was sent. */
async function mailFirstCode(): Promise<void> {
  const isSameAccount = watchAccount();
  const answer = await mailFirstSignInCode();
  if (answer.kind !== "ok" && isSameAccount() && isCodeOwed()) plainAlerts.show(answer.text);
}

/** As at a start: it may be the owner who is back, and who knows nothing of a new PIN. */
function askForPinAnew(): void {
  if (corvelService.get().isPinUnconfirmed && !isConcealing()) askForPinOfQuickLogin();
}

function SecondStep() {
  const { isTwoFactorSource, email, phoneNumber, isEnabledTwoFactor } = useOwnRecord();
  const hidesDestination = useIsConcealing();
  const isByPhone = isTwoFactorSource === "phone";
  const destination = (isByPhone ? phoneNumber : email) ?? "";

  useEffect(() => {
    // This page leads on, and not the lock.
    globalState.isMovedForward = true;
    void mailFirstCode();
    return onLongAbsence(askForPinAnew);
  }, []);

  const isOff = !isEnabledTwoFactor;
  useEffect(() => {
    // Switched off on another device, which voids a new PIN that waited here for the code.
    if (isOff) askForPinAnew();
  }, [isOff]);

  return (
    <Screen>
      <SettingHeaderComponent
        hideBorder
        showText
        onBack={() => void withMainSpinner(turnBackFromCode)}
      />
      <CodePage
        isByPhone={isByPhone}
        destination={hidesDestination ? "" : destination}
        check={passSecondStep}
        mail={mailSignInCode}
      />
    </Screen>
  );
}

export function TwoFactorAuthentication({ params }: ScreenProps<"twoFactorVerification">) {
  // Under the decoy PIN the page opens without its parameters.
  const [isSignIn] = useState(() => params?.isFromLogin || isSecondStepOwed(corvelService.get()));
  if (isSignIn) return <SecondStep />;
  return (
    <BehindPin>
      <SetUp />
    </BehindPin>
  );
}
