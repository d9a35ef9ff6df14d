/*
 * Leads through registration: a name, a chosen PIN and its confirmation. A number is reserved on
 * leaving the name page, travels along inside the step and is given back on returning to that
 * page. Name and PIN length are kept outside the step, so they outlast a change of page. The
 * account itself is created only when the confirmed PIN calls register.
 */
import { useEffect, useState } from "react";
import { apiService } from "@/api";
import { alertService } from "@/core/alerts";
import type { PinLength } from "@/core/corvel";
import { inBackground } from "@/core/debugLog";
import type { Typed } from "@/core/typed";
import { hideYarvoSplash } from "@/services/device/surface";
import { addScreenLogToServer } from "@/services/server/activity";
import { Screen } from "@/ui/kit/frame/Screen";
import { SettingHeaderComponent } from "@/ui/kit/frame/SettingHeaderComponent";
import { takeLostFocus } from "@/ui/kit/layers/focus";
import { useBackHandler, useLeave } from "@/ui/shell/navigation/place";
import { stepFailureText } from "../widgets/stepFailureText";
import { NamePage } from "./NamePage";
import { userNameProblem } from "./nameRules";
import { ChoosePinPage, ConfirmPinPage } from "./PinPages";
import { RegisterSteps } from "./RegisterSteps";
import styles from "./register.module.css";
import { createRegistration, reserveNumber } from "./registration";

/**
 * Each step carries what the later ones need, so a PIN page can't exist without a reserved number,
 * nor the confirmation without a PIN.
 */
type Step =
  | { page: "name" }
  | { page: "choosePin"; userNumber: string }
  | { page: "confirmPin"; userNumber: string; pin: Typed };

const REPORTED_AS = {
  name: "REGISTER_SCREEN",
  choosePin: "PIN_SCREEN",
  confirmPin: "CONFIRM_PIN_SCREEN",
} as const;

export function RegisterNumber() {
  // isReturn is set only by turnBack. It marks the page as being returned to and keeps it from
  // being reported a second time.
  const [step, setStep] = useState<Step & { isReturn?: true }>({ page: "name" });
  const [userName, setUserName] = useState("");
  const [pinLength, setPinLength] = useState<PinLength>(4);
  const [isAllocating, setAllocating] = useState(false);
  // createRegistration runs once, as the initial state, so a repeated attempt calls the same
  // register function as the first.
  const [register] = useState(createRegistration);
  const leave = useLeave();

  useEffect(hideYarvoSplash, []);
  useEffect(() => {
    // The effect follows the step object, not just the page, so each forward move is reported
    // once.
    if (!step.isReturn) void addScreenLogToServer(REPORTED_AS[step.page]);
  }, [step]);

  async function onUserNamePress(): Promise<void> {
    const problem = userNameProblem(userName);
    if (problem) return alertService.show(problem);
    setAllocating(true);
    try {
      // The step changes only after the number has arrived. If reserving fails, the name page
      // stays, with the name still in it.
      setStep({ page: "choosePin", userNumber: await reserveNumber() });
    } catch (error) {
      alertService.show(stepFailureText("Setting the account up", error));
    } finally {
      setAllocating(false);
    }
  }

  /** False on the first page, which has none before it. */
  function turnBack(): boolean {
    if (step.page === "name") return false;
    if (step.page === "confirmPin") {
      // Keeps the reserved number but drops the PIN, which has to be chosen anew.
      setStep({ page: "choosePin", userNumber: step.userNumber, isReturn: true });
    } else {
      // Going back doesn't wait for the server. Continuing from the name page later reserves a
      // number afresh.
      inBackground("Returning the number", apiService.releaseNumber(step.userNumber));
      setUserName("");
      setStep({ page: "name", isReturn: true });
    }
    return true;
  }
  // The device's own back action and the arrow in the header share turnBack. On the first page it
  // returns false, and the arrow then leaves the screen.
  useBackHandler(turnBack);

  return (
    <Screen>
      <div data-testid="registerHeader_ImageBackground_1">
        <SettingHeaderComponent hideBorder onBack={() => turnBack() || leave?.()} />
        <RegisterSteps activeStep={step.page === "name" ? 0 : 1} />
      </div>
      <div
        key={step.page}
        ref={takeLostFocus}
        tabIndex={-1}
        className={styles.page}
        data-returning={step.isReturn}
        data-testid="registerNumber_Swiper_1"
      >
        {step.page === "name" && (
          <NamePage
            name={userName}
            isBusy={isAllocating}
            onChange={setUserName}
            onNext={() => void onUserNamePress()}
          />
        )}
        {step.page === "choosePin" && (
          <ChoosePinPage
            pinLength={pinLength}
            onLengthChange={setPinLength}
            onChosen={(pin) => setStep({ page: "confirmPin", userNumber: step.userNumber, pin })}
          />
        )}
        {step.page === "confirmPin" && (
          <ConfirmPinPage
            pinLength={pinLength}
            chosenPin={step.pin}
            register={() => register({ userNumber: step.userNumber, userName, pin: step.pin })}
          />
        )}
      </div>
    </Screen>
  );
}
