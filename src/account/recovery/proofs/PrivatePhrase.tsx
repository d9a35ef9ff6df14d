/*
 * Proves an account by its security phrase. The typed phrase goes through `submit` to
 * `proveByPhrase`, and the `Proof` that is won reaches the opener through `callback`. The page is
 * also declared as a modal here, so its props carry all it needs.
 */
import { useState } from "react";
import { trim } from "@/core/helpers/text";
import { translateText } from "@/core/texts";
import { Screen } from "@/ui/kit/frame/Screen";
import { SettingHeaderComponent } from "@/ui/kit/frame/SettingHeaderComponent";
import { useBackHandler } from "@/ui/shell/navigation/place";
import styles from "../../login/login.module.css";
import { useFocusedField } from "../../login/pages/AccountPages";
import { EntryPage } from "../../login/pages/EntryPage";
import { QuestionPicture } from "../../widgets/QuestionPicture";
import recoveryStyles from "../recovery.module.css";
import { PhraseField } from "./PhraseField";
import { type Proof, proveByPhrase } from "./prove";
import { useProof } from "./useProof";

export interface PhraseProps {
  /** The account that the phrase belongs to. */
  number: string;
  /**
   * May be empty, in which case no hint line is drawn.
   */
  phraseHint: string;
  callback(proof: Proof): void;
}

declare module "@/core/modals" {
  interface ModalProps {
    PrivatePhraseModal: PhraseProps;
  }
}

/** Takes the phrase as it is typed, and has the server judge it. */
export function PrivatePhrase({ number, phraseHint, callback }: PhraseProps) {
  // `submit` runs the check, `isBusy` locks the field meanwhile, and `leave` serves both the
  // header and the back handler.
  const { isBusy, submit, leave } = useProof(callback);
  const [phrase, setPhrase] = useState("");
  useBackHandler(() => {
    leave?.();
    return true;
  });

  // Trimming only decides whether there is anything to send. The phrase itself goes to
  // `proveByPhrase` as typed, outer blanks included.
  return (
    <Screen>
      <SettingHeaderComponent hideBorder onBack={leave} />
      <EntryPage
        isComplete={trim(phrase) !== ""}
        isBusy={isBusy}
        onContinue={() => void submit(() => proveByPhrase(number, phrase))}
      >
        <QuestionPicture icon="Phrase-01" />
        <h1>{translateText("SECURITY_PHRASE")}</h1>
        <div ref={useFocusedField()} className={styles.entry}>
          <PhraseField phrase={phrase} isBusy={isBusy} onChange={setPhrase} />
        </div>
        {phraseHint && <p className={recoveryStyles.hint}>{translateText("HINT", phraseHint)}</p>}
      </EntryPage>
    </Screen>
  );
}
