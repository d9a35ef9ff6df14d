/*
 * Offers the three ways to prove an account whose password is forgotten: email, security questions
 * and the security phrase. Whichever is taken, the outcome is one token string handed to
 * `onProven`; this page keeps no state and judges nothing itself. Ways that the account hasn't set
 * up stay in the list but are disabled.
 */
import { navigationEmit, Screens } from "@/core/navigation";
import { translateText } from "@/core/texts";
import { ScrollArea } from "@/ui/kit/frame/Screen";
import { Block } from "@/ui/kit/rows/SettingListItem";
import { maskedNumber } from "@/wire/numbers";
import styles from "../../login/login.module.css";
import { QuestionPicture } from "../../widgets/QuestionPicture";
import { EmailRow, PhraseRow, QuestionsRow } from "../OptionRows";
import { onScreens } from "../proofs/open";
import type { Proof } from "../proofs/prove";
import recoveryStyles from "../recovery.module.css";
import type { RecoveryOptions } from "./EnterNumber";

interface SelectProps {
  options: RecoveryOptions;
  /** Gets the token that the proof has won. */
  onProven: (token: string) => void;
}

export function SelectRecoveryOption({ options, onProven }: SelectProps) {
  const { number, phraseHint } = options;
  // The question and phrase pages hand over a whole `Proof`, of which only the token is wanted
  // here.
  const callback = ({ token }: Proof) => onProven(token);
  // The email screen's callback gets the bare token, so `onProven` goes in as it is, without the
  // unwrapping that `callback` does.
  const askForCode = () =>
    navigationEmit({
      type: "navigate",
      routeName: Screens.email,
      params: { isForVerification: true, number, callback: onProven },
    });

  return (
    <ScrollArea className={styles.page}>
      <QuestionPicture icon="ChangePassword" />
      <h1>{translateText("RECOVER_YOUR_YARVO_PASSWORD")}</h1>
      <p className={styles.explanation}>
        {translateText("RESET_YOUR_PASSWORD_FOR_YOUR_YARVO_NUMBER", maskedNumber(number))}
      </p>
      <Block className={recoveryStyles.options}>
        <EmailRow disabled={!options.isRecoveryEmail} onClick={askForCode} />
        <QuestionsRow
          disabled={!options.isRecoveryQuestion}
          onClick={() => void onScreens.askQuestions(number, callback)}
        />
        <PhraseRow
          disabled={!options.isRecoveryPhrase}
          onClick={() => onScreens.askPhrase(number, phraseHint, callback)}
        />
      </Block>
    </ScrollArea>
  );
}
