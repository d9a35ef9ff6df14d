/*
 * Asks the server which ways of recovery an account number has, and passes them to onFound if
 * there is at least one. Continue runs goOn under whileBusy; findOptions shows the refusals that
 * come as replies, and goOn deals with what is thrown. Both ask isStillHere after the wait, so a
 * page that was left neither moves on nor shows an alert.
 */
import { useState } from "react";
import { apiService } from "@/api";
import { limitText } from "@/api/refusalText";
import { alertFailure } from "@/api/tellFailure";
import { plainAlerts } from "@/core/alerts";
import { logFailure } from "@/core/debugLog";
import { translateText } from "@/core/texts";
import { NumberBoxes } from "@/ui/kit/fields/NumberBoxes";
import { takeFocus } from "@/ui/kit/layers/focus";
import { useBusy } from "@/ui/kit/useBusy";
import { useStillHere } from "@/ui/shell/navigation/useStillHere";
import { isUserNumber, maskedNumber } from "@/wire/numbers";
import styles from "../../login/login.module.css";
import { useFocusedField } from "../../login/pages/AccountPages";
import { EntryPage } from "../../login/pages/EntryPage";
import { QuestionPicture } from "../../widgets/QuestionPicture";

/** The ways in which an account can be proven. */
export interface RecoveryOptions {
  number: string;
  isRecoveryEmail: boolean;
  isRecoveryQuestion: boolean;
  isRecoveryPhrase: boolean;
  phraseHint: string;
}

interface NumberProps {
  /**
   * The number is known already, and can't be changed. The phone may have named it, and not the
   * person.
   */
  defaultQuon?: string;
  /**
   * A number to start from that can still be edited; ForgotPassword passes the earlier one when
   * the person comes back from the proofs.
   */
  typed?: string;
  onFound: (options: RecoveryOptions) => void;
}

export function EnterNumber({ defaultQuon, typed = "", onFound }: NumberProps) {
  // defaultQuon wins over typed. Even an empty defaultQuon would count as given, in line with the
  // check for undefined that picks between the boxes and the masked number.
  const [number, setNumber] = useState(defaultQuon ?? typed);
  const [isBusy, whileBusy] = useBusy();
  const isStillHere = useStillHere();

  async function findOptions(): Promise<void> {
    const reply = await apiService.checkNumV2({ userNumber: number });
    if (!isStillHere()) return;
    if (reply.status === "error") {
      return plainAlerts.show(limitText(reply.data) ?? translateText("ALERT3"));
    }
    const { isRecoveryEmail, isRecoveryQuestion, isRecoveryPhrase } = reply.data;
    if (isRecoveryEmail || isRecoveryQuestion || isRecoveryPhrase) {
      // number stands after the spread, so the one that was asked about wins over any in the
      // reply.
      onFound({ ...reply.data, number });
    } else plainAlerts.show(translateText("ALERT11"));
  }

  async function goOn(): Promise<void> {
    try {
      await findOptions();
    } catch (error) {
      // Both take the same arguments; once the page is left, the failure only goes to the log.
      const tell = isStillHere() ? alertFailure : logFailure;
      tell("Asking for the ways of recovery", error);
    }
  }

  return (
    <EntryPage
      isComplete={isUserNumber(number)}
      isBusy={isBusy}
      onContinue={() => void whileBusy(goOn)}
    >
      <QuestionPicture icon="ChangePassword" />
      <h1>{translateText("RECOVER_YOUR_YARVO_PASSWORD")}</h1>
      <p className={styles.explanation}>
        {translateText("ENTER_YOUR_9_DIGIT_YARVO_NUMBER_FOR_ACCOUNT_VERIFICATION")}
      </p>
      <div ref={useFocusedField()} className={styles.entry}>
        {defaultQuon === undefined ? (
          <NumberBoxes value={number} onChange={setNumber} readOnly={isBusy} />
        ) : (
          <p ref={takeFocus} tabIndex={-1} className="quon">
            {maskedNumber(defaultQuon)}
          </p>
        )}
      </div>
    </EntryPage>
  );
}
