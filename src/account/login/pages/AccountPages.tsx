/*
 * Draws the login steps that ask for a number or a login ID, and a welcome that shows a business
 * number already known. The caller owns each value: typing goes out through `onChange` and comes
 * back as `value`, from which the page works out `isComplete`. `EntryPage` gets that along with
 * the remaining props, and calls `onContinue` only when the page is complete and not busy.
 */
import { useEffect, useRef } from "react";
import { inBackground } from "@/core/debugLog";
import { translateText } from "@/core/texts";
import { TextButton } from "@/ui/kit/buttons/TextButton";
import { NumberBoxes } from "@/ui/kit/fields/NumberBoxes";
import { TextField } from "@/ui/kit/fields/TextField";
import { Logo, Wordmark } from "@/ui/kit/marks/Brand";
import { isUserNumber } from "@/wire/numbers";
import { QuonPlate } from "../../dialogs/QuonPlate";
import { QuestionPicture } from "../../widgets/QuestionPicture";
import { type BiometricChoice, chooseByBiometrics } from "../chooseByBiometrics";
import styles from "../login.module.css";
import { TouchIDLogin } from "../TouchIDLogin";
import { type ContinueProps, EntryPage } from "./EntryPage";

const LONGEST_LOGIN_ID = 30;

export interface FieldPageProps extends ContinueProps {
  value: string;
  onChange: (value: string) => void;
}

/** For the box around a page's field. `autoFocus` would scroll to a screen that is still sliding in. */
export function useFocusedField() {
  const box = useRef<HTMLDivElement>(null);
  // Runs once, after the first render, so the input has to be in the box by then; one that appears
  // later gets no focus.
  useEffect(() => box.current?.querySelector("input")?.focus({ preventScroll: true }), []);
  return box;
}

/**
 * The props themselves are the choice handed to `chooseByBiometrics`, so an attribute set on this
 * component becomes part of that choice.
 */
function ForgotQuonComponent(choice: BiometricChoice) {
  return (
    <TextButton
      className={styles.forgot}
      data-testid="registerNumber_Text_2"
      onClick={() => inBackground("Looking for the Quon", chooseByBiometrics(choice))}
    >
      {translateText("FORGOT_QUON")}
    </TextButton>
  );
}

/**
 * While `isBusy`, the boxes are read-only, so the number can't change under a request that is
 * using it.
 */
export function NumberPage({ value, onChange, ...next }: FieldPageProps) {
  return (
    <EntryPage {...next} isComplete={isUserNumber(value)}>
      <QuestionPicture icon="Keypad" />
      <h1>{translateText("LOGIN_WITH_QUON")}</h1>
      <p className={styles.explanation}>{translateText("ENTER_YOUR_9_DIGIT_QUON")}</p>
      <div ref={useFocusedField()} className={styles.entry}>
        <NumberBoxes value={value} onChange={onChange} readOnly={next.isBusy} />
      </div>
      <ForgotQuonComponent useFaceTouchId />
      <TouchIDLogin />
    </EntryPage>
  );
}

/**
 * Spaces alone don't count as an ID: "  " trims to "" and leaves the button disabled. Trimming
 * serves that check only, so `onChange` reports the text as typed.
 */
export function LoginIdPage({ value, onChange, ...next }: FieldPageProps) {
  return (
    <EntryPage {...next} isComplete={value.trim() !== ""}>
      <QuestionPicture icon="LoginID" />
      <h1>{translateText("LOGIN_WITH_LOGINID")}</h1>
      <div ref={useFocusedField()} className={styles.entry}>
        <TextField
          label={translateText("ENTER_LOGIN_ID")}
          value={value}
          maxLength={LONGEST_LOGIN_ID}
          readOnly={next.isBusy}
          autoCapitalize="off"
          autoComplete="username"
          autoCorrect="off"
          spellCheck={false}
          enterKeyHint="next"
          data-testid="registerNumber_TextInput_1"
          onChangeText={onChange}
        />
      </div>
    </EntryPage>
  );
}

/**
 * Nothing is typed here, so a `businessQuon` that fails `isUserNumber` keeps the button disabled
 * for as long as it is passed.
 */
export function BusinessWelcome({
  businessQuon,
  ...next
}: ContinueProps & { businessQuon: string }) {
  return (
    <EntryPage {...next} isComplete={isUserNumber(businessQuon)}>
      <Logo size={70} />
      <h1 className={styles.welcome} data-testid="initSelection_View_6">
        <span>{translateText("WELCOME_TO")}</span>
        <Wordmark />
        <span>{translateText("BUSINESS")}</span>
      </h1>
      <div className={styles.entry}>
        <QuonPlate label={translateText("YOUR_QUON")} quon={businessQuon} />
      </div>
    </EntryPage>
  );
}
