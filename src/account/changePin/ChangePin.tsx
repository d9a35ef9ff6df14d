/*
 * Leads a person through a PIN change in up to three steps: prove the current PIN, choose a new
 * one, enter it again. `ChangePassword` holds the step, the chosen length and the PIN awaiting
 * confirmation, and each step's entry handler decides whether to move on. Only the last step calls
 * `changePin`; the screen then ends through `callBack` or by leaving.
 */
import { useState } from "react";
import { plainAlerts } from "@/core/alerts";
import { isConcealing } from "@/core/appLock";
import { type Corvel, corvelService } from "@/core/corvel";
import { globalState } from "@/core/globalState";
import { translateText } from "@/core/texts";
import type { Typed } from "@/core/typed";
import { withMainSpinner } from "@/services/device/spinner";
import { Screen } from "@/ui/kit/frame/Screen";
import { SettingHeaderComponent } from "@/ui/kit/frame/SettingHeaderComponent";
import { useBackHandler, useLeave } from "@/ui/shell/navigation/place";
import type { ScreenProps } from "@/ui/shell/navigation/screenProps";
import { useWrongAttempts } from "../lock/useWrongAttempts";
import { useOwnerHere } from "../ownerHere/BehindPin";
import { changePin, type PinChoice } from "./newPin";
import { PinStep } from "./PinStep";
import { newPinProblem } from "./pinRules";

type ChangePinProps = {
  /** Gets the new PIN, or nothing when the person leaves. Without it the screen closes itself. */
  callBack?: (newPin?: Typed) => void;
  /** Either says that the account was proven in another way, so the current PIN isn't asked for. */
  isFromStart?: boolean;
  isNewPinSetup?: boolean;
} & PinChoice;

declare module "@/core/modals" {
  interface ModalProps {
    ChangePin: ChangePinProps;
  }
}

declare module "@/core/navigation" {
  interface RouteParams {
    changePinParentNavigator: { isFromReversePin?: boolean } | undefined;
  }
}

type Page = "current" | "new" | "confirmation";

function firstPage(props: ChangePinProps): Page {
  const isProven = props.isFromStart || props.isNewPinSetup || props.isforgotPinFromLogin;
  return isProven ? "new" : "current";
}

/**
 * The account as it will stand with the new PIN. For an account that is being signed in, only the
 * server knows that, and a decoy mustn't tell.
 */
function accountFor(props: ChangePinProps): Corvel {
  if (props.isforgotPinFromLogin || isConcealing()) return {};
  // The flag is laid over a copy, so the new PIN is checked as if the reverse PIN were already on,
  // while the stored account stays as it is.
  return { ...corvelService.get(), ...(props.isFromReversePin && { isReversePinEnabled: true }) };
}

export function ChangePassword(props: ChangePinProps) {
  const leave = useLeave();
  const isOwnerHere = useOwnerHere();
  // Settled at the first render, so props that change later can't skip the proof.
  const [first] = useState(() => firstPage(props));
  const [reached, setPage] = useState(first);
  // When the current PIN was asked for, later pages show only while the owner counts as here. If
  // that lapses during `confirmation`, the page falls back to `current`, though `reached` keeps
  // its value.
  const page = first === "new" || isOwnerHere ? reached : first;
  const [length, setLength] = useState(globalState.digitPin);
  const [newPin, setNewPin] = useState("");
  const [wrongAttempt, prove] = useWrongAttempts();

  const finish = (pin?: Typed) => (props.callBack ? props.callBack(pin) : leave?.());

  function goBack(): true {
    // A length picked but not used is dropped here. Going back from `confirmation` keeps it, since
    // the person returns to the same choice.
    if (page === "new") setLength(globalState.digitPin);
    // On the first page, back ends the screen without a PIN. So from `confirmation` it takes two
    // steps back to leave if the flow began at `new`, and three if it began at `current`.
    if (page === first) finish();
    else setPage(page === "confirmation" ? "new" : "current");
    return true;
  }
  useBackHandler(goBack);

  async function checkCurrent(pin: Typed): Promise<undefined> {
    const proof = await prove(pin);
    if (proof.isRight) setPage("new");
    else if (proof.reason) plainAlerts.show(proof.reason);
  }

  // A returned text is the refusal, and the page stays. The PIN is only remembered here; nothing
  // is changed until it has been confirmed.
  async function choose(pin: string) {
    const problem = await newPinProblem(pin, accountFor(props));
    if (problem) return translateText(problem);
    setNewPin(pin);
    setPage("confirmation");
  }

  async function confirm(pin: Typed) {
    // A mismatch keeps `newPin` and the page, so the second entry can be repeated.
    if (pin !== newPin) return translateText("ALERT29");
    const { isChanged, needsAnother, text } = await withMainSpinner(() => changePin(pin, props));
    if (needsAnother) setPage("new");
    plainAlerts.show(text);
    // `callBack` gets a PIN only after the change has succeeded. After a failure the screen stays
    // open, back at the choice if another PIN is needed.
    if (isChanged) finish(pin);
  }

  return (
    <Screen>
      <SettingHeaderComponent title={translateText("CHANGE_PIN")} onBack={goBack} />
      {page === "current" && (
        <PinStep title="ENTER_CURRENT_PIN" wrongAttempt={wrongAttempt} onEntry={checkCurrent} />
      )}
      {page === "new" && (
        <PinStep
          title="SELECT_A_NEW_PIN"
          explanation="FOR_YOUR_SECURITY_YOU_WILL_BE_ASKED_TO_ENTER_THIS_PIN_EVERYTIME_YOU_OPEN_YARVO"
          pinLength={length}
          onLengthChange={setLength}
          onEntry={choose}
        />
      )}
      {page === "confirmation" && (
        <PinStep
          title="CONFIRM_YOUR_PIN"
          explanation="PLEASE_REENTER_THE_PIN_YOUVE_SELECTED"
          pinLength={length}
          onEntry={confirm}
        />
      )}
    </Screen>
  );
}

export function ChangePinScreen({ params }: ScreenProps<"changePinParentNavigator">) {
  return <ChangePassword isFromReversePin={params?.isFromReversePin} />;
}
