/*
 * Asks for an account's password as one more step of the login form. The text lives with the
 * caller, as on the other field pages, and `EntryPage` decides whether a submit reaches
 * `onContinue`. A wrong attempt comes back in through `warning`, and `onForgot` leaves the way to
 * a new password to the caller.
 */
import { translateText } from "@/core/texts";
import type { WrongAttemptInfo } from "@/services/security/lockouts";
import { TextButton } from "@/ui/kit/buttons/TextButton";
import { PinWrongAttemptText } from "../../lock/PinWrongAttemptText";
import { PasswordTextInput } from "../../widgets/PasswordTextInput";
import { QuestionPicture } from "../../widgets/QuestionPicture";
import styles from "../login.module.css";
import { type FieldPageProps, useFocusedField } from "./AccountPages";
import { EntryPage } from "./EntryPage";

interface PasswordPageProps extends FieldPageProps {
  warning?: WrongAttemptInfo;
  onForgot: () => void;
}

/**
 * A password of spaces alone can't be sent, but spaces around other characters stay in `value`,
 * since the trimmed text is only compared with "".
 */
export function PasswordPage({ value, onChange, warning, onForgot, ...next }: PasswordPageProps) {
  return (
    <EntryPage {...next} isComplete={value.trim() !== ""}>
      <QuestionPicture icon="RequirePassword" />
      <h1>{translateText("ENTER_YOUR_PASSWORD")}</h1>
      <p className={styles.explanation}>{translateText("ACCOUNT_HAS_A_PASSWORD")}</p>
      <div ref={useFocusedField()} className={styles.entry} data-testid="enterPassword_View_1">
        <PasswordTextInput
          showPasswordIcon
          placeHolder="ENTER_YOUR_PASSWORD"
          value={value}
          readOnly={next.isBusy}
          enterKeyHint="go"
          data-testid="enterPassword_TextInput_1"
          callback={onChange}
        />
      </div>
      <TextButton className={styles.forgot} onClick={onForgot}>
        {translateText("FORGOT_PASSWORD")}
      </TextButton>
      <PinWrongAttemptText attempt={warning} />
    </EntryPage>
  );
}
