/*
 * Covers the app with a password form, tied to the flag `isPassCodeSecurityVisible`. The typed
 * text lives only in the form's state until it goes to `verifyPassCode`. The form neither reads
 * the result nor lowers the cover, so both are up to the functions it calls.
 */
import { type FormEvent, useState } from "react";
import { currentUserNumber } from "@/core/account";
import { inBackground } from "@/core/debugLog";
import { translateText } from "@/core/texts";
import { typed } from "@/core/typed";
import { AppButton } from "@/ui/kit/buttons/AppButton";
import { TextButton } from "@/ui/kit/buttons/TextButton";
import { Screen } from "@/ui/kit/frame/Screen";
import { Logo } from "@/ui/kit/marks/Brand";
import { useBusy } from "@/ui/kit/useBusy";
import { maskedNumber } from "@/wire/numbers";
import { LockCover } from "../lock/LockCover";
import { useWhenLeft } from "../lock/useWhenLeft";
import { PasswordTextInput } from "../widgets/PasswordTextInput";
import styles from "./overlays.module.css";
import { recoverPassword, verifyPassCode } from "./passwordLock";

function PasswordView() {
  // The function itself is passed, not its result, so React calls it once on mounting and the line
  // under the title keeps that number.
  const [quon] = useState(currentUserNumber);
  const [password, setPassword] = useState("");
  const [isBusy, whileBusy] = useBusy();
  // Blanks alone don't count as a password. The trimming is for this test only; `submit` passes on
  // the text with its blanks.
  const isComplete = password.trim() !== "";
  // Keeps a password that was typed but not sent from waiting in the field.
  useWhenLeft(() => setPassword(""));

  function submit(event: FormEvent): void {
    // Otherwise the browser would submit the form itself and load the page anew.
    event.preventDefault();
    // The button is disabled here only for a missing password, so this test is what keeps a second
    // Enter from starting another check during the first.
    if (isComplete && !isBusy) void whileBusy(() => verifyPassCode(typed(password)));
  }

  return (
    <Screen background="lock" className={styles.page}>
      <Logo size={54} className={styles.logo} />
      <form className={styles.middle} data-testid="registerNumber_View_3" onSubmit={submit}>
        <div>
          <h1>{translateText("ENTER_YOUR_PASSWORD")}</h1>
          <p className="quon">{translateText("QUON_LINE", maskedNumber(quon))}</p>
        </div>
        <PasswordTextInput
          showPasswordIcon
          placeHolder="ENTER_YOUR_PASSWORD"
          value={password}
          enterKeyHint="go"
          className={styles.field}
          callback={setPassword}
        />
        <TextButton onClick={() => inBackground("Recovering the password", recoverPassword())}>
          {translateText("FORGOT_PASSWORD")}
        </TextButton>
        <AppButton type="submit" disabled={!isComplete} showLoader={isBusy}>
          {translateText("CONTINUE")}
        </AppButton>
      </form>
    </Screen>
  );
}

export function PassCodeSecurityComponent() {
  return (
    <LockCover
      flag="isPassCodeSecurityVisible"
      label={translateText("ENTER_YOUR_PASSWORD")}
      data-testid="passwordLock"
    >
      <PasswordView />
    </LockCover>
  );
}
