/*
 * Shows where the codes go, partly censored, and lets the owner switch two-step verification off.
 * The button first asks for the PIN, whose callback starts the switch-off. That tells the server,
 * then updates the local record, and finally closes this page along with the PIN page, provided
 * the same account is still signed in.
 */
import { useState } from "react";
import { apiService } from "@/api";
import { alertFailure } from "@/api/tellFailure";
import { requireCurrentUser } from "@/core/account";
import { watchAccount } from "@/core/async/lateReplies";
import { corvelService } from "@/core/corvel";
import { tolerate } from "@/core/debugLog";
import { navigationEmit } from "@/core/navigation";
import { translateText } from "@/core/texts";
import { withMainSpinner } from "@/services/device/spinner";
import { changeOwnSettings, orFollow } from "@/services/session/serverCopy";
import { censor } from "@/services/texts/formats";
import { AppButton } from "@/ui/kit/buttons/AppButton";
import { SettingHeaderComponent } from "@/ui/kit/frame/SettingHeaderComponent";
import { Engraving } from "@/ui/kit/marks/Engraving";
import { useLeave } from "@/ui/shell/navigation/place";
import { askForPin } from "../ownerHere/askForPin";
import { InfoPage } from "../widgets/InfoPage";

const PHONE_SHOWN = { leading: 3, trailing: 2 };
const EMAIL_SHOWN = { leading: 3, trailing: 10 };

async function turnOff(): Promise<void> {
  // Taken before the first await, so that it stands for the account that asked.
  const isSameAccount = watchAccount();
  const off = { isEnabledTwoFactor: false, is2FAVerified: true };
  async function save(): Promise<void> {
    // The server comes first: if it fails, the local record keeps saying that verification is on.
    await apiService.disableTwoFactor(requireCurrentUser());
    if (!isSameAccount()) return;
    // The server has already switched it off by now, so a failed local save is tolerated rather
    // than reported as a failed switch-off.
    await tolerate("Saving two-step verification", corvelService.set(off));
  }
  try {
    await withMainSpinner(() => orFollow(changeOwnSettings(save)));
  } catch (error) {
    // Returning here skips the pop below, so a failure leaves the pages open.
    return alertFailure("Switching two-step verification off", error);
  }
  // The PIN page goes with this one.
  if (isSameAccount()) navigationEmit({ type: "pop", params: 2 });
}

export function Settings2Factor() {
  // Taken once, so that the page doesn't change while it is going.
  const [{ isTwoFactorSource, email, phoneNumber }] = useState(() => ({ ...corvelService.get() }));
  // Any source other than "phone", including a missing one, is shown as email.
  const isByPhone = isTwoFactorSource === "phone";
  const destination = isByPhone
    ? censor(phoneNumber ?? "", PHONE_SHOWN)
    : censor(email ?? "", EMAIL_SHOWN);

  return (
    <InfoPage
      header={
        <SettingHeaderComponent
          title={translateText("TWO_STEP_VERIFICATION")}
          onBack={useLeave()}
        />
      }
    >
      <Engraving icon="TwoStepVerification" />
      <p>{translateText(isByPhone ? "PHONE_NUMBER_AS_AN_SMS" : "IF_THE_LOGIN_PASSWORD_OR_PIN")}</p>
      <b>{destination}</b>
      <AppButton variant="soft" onClick={() => askForPin(() => void turnOff())}>
        {translateText("TURN_OFF")}
      </AppButton>
    </InfoPage>
  );
}
