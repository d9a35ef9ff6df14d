/*
 * Takes a new password twice and sets it for an account that has already been proven by `token`.
 * On continuing, the two entries are checked here first, then `setForgottenPassword` sends the
 * change and answers with a `Change`. Its kind decides the way on: "changed" goes to `onChanged`,
 * "expired" shows a text and goes to `onExpired`, and "failed" shows a text and stays here with
 * both entries kept.
 */
import { useState } from "react";
import { plainAlerts } from "@/core/alerts";
import { watchLeaving } from "@/core/async/lateReplies";
import { translateText } from "@/core/texts";
import { useBusy } from "@/ui/kit/useBusy";
import styles from "../../login/login.module.css";
import { useFocusedField } from "../../login/pages/AccountPages";
import { EntryPage } from "../../login/pages/EntryPage";
import { PasswordTextInput } from "../../widgets/PasswordTextInput";
import { QuestionPicture } from "../../widgets/QuestionPicture";
import { newPasswordProblem, setForgottenPassword } from "./setPassword";

interface NewPasswordProps {
  userNumber: string;
  /** What the proof has won. */
  token: string;
  /** Gets the new password, unless the app was left since it was typed: somebody else may be there. */
  onChanged: (password?: string) => void;
  /** The proof no longer counts. */
  onExpired: () => void;
}

export function NewPassword({ userNumber, token, onChanged, onExpired }: NewPasswordProps) {
  const [entered, setEntered] = useState("");
  const [repeated, setRepeated] = useState("");
  const [isBusy, whileBusy] = useBusy();

  async function save(): Promise<void> {
    // The order of the checks picks the message: " abc" is told of its outer blanks whatever the
    // second entry is, while "abc" with "abc " counts as a mismatch.
    const problem = newPasswordProblem(entered, repeated);
    if (problem) return plainAlerts.show(translateText(problem));
    // Has to start before the request, or a leaving during the wait would go unseen.
    const hasLeft = watchLeaving();
    // Needs no catch, as failures come back as a `Change`.
    const change = await whileBusy(() => setForgottenPassword(userNumber, token, entered));
    if (change.kind === "changed") return onChanged(hasLeft() ? undefined : entered);
    plainAlerts.show(change.text);
    if (change.kind === "expired") onExpired();
  }

  const field = { showPasswordIcon: true, readOnly: isBusy, autoComplete: "new-password" };
  return (
    <EntryPage isComplete isBusy={isBusy} onContinue={() => void save()}>
      <QuestionPicture icon="ChangePassword" />
      <h1>{translateText("CREATE_NEW_PASSWORD")}</h1>
      <p className={styles.explanation}>{translateText("ENTER_YOUR_NEW_PASSWORD")}</p>
      <div ref={useFocusedField()} className={styles.entry}>
        <PasswordTextInput
          {...field}
          placeHolder="ENTER_PASSWORD"
          value={entered}
          callback={setEntered}
        />
        <PasswordTextInput
          {...field}
          placeHolder="CONFIRM_PASSWORD"
          value={repeated}
          callback={setRepeated}
        />
      </div>
    </EntryPage>
  );
}
