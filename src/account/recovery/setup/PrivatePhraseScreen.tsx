/*
 * Serves one route for two tasks, told apart by isForVerification: proving an account with its
 * phrase, or setting the phrase of the signed-in one. Only the second is put behind the PIN. Its
 * page keeps phrase and hint in local state and hands both to savePhrase through useSetUp, which
 * closes the page after a successful save.
 */
import { useState } from "react";
import { translateText } from "@/core/texts";
import { checkWordsLengthInString } from "@/services/checks/secrets";
import { Screen } from "@/ui/kit/frame/Screen";
import { SettingHeaderComponent } from "@/ui/kit/frame/SettingHeaderComponent";
import type { ScreenProps } from "@/ui/shell/navigation/screenProps";
import styles from "../../login/login.module.css";
import { useFocusedField } from "../../login/pages/AccountPages";
import { EntryPage } from "../../login/pages/EntryPage";
import { BehindPin } from "../../ownerHere/BehindPin";
import { CommonTextInput } from "../../widgets/CommonTextInput";
import { PhraseField } from "../proofs/PhraseField";
import { type PhraseProps, PrivatePhrase } from "../proofs/PrivatePhrase";
import { savePhrase } from "./saveMeans";
import setUpStyles from "./setup.module.css";
import { useSetUp } from "./useSetUp";

declare module "@/core/navigation" {
  interface RouteParams {
    /** Proves an account, or else sets the signed-in one's phrase. */
    privatePhrase: (PhraseProps & { isForVerification: true }) | { isForVerification: false };
  }
}

/**
 * The button waits until checkWordsLengthInString has nothing to object to in the phrase. The hint
 * is not checked and may stay empty. Neither is trimmed here, which matters for the phrase, since
 * proveByPhrase later sends exactly what is typed.
 */
function PhraseSetUp() {
  const [phrase, setPhrase] = useState("");
  const [hint, setHint] = useState("");
  // A hint alone also counts as a change, so leaving with only that typed is treated as leaving
  // something unsaved.
  const { isBusy, save, goBack } = useSetUp({ isChanged: phrase !== "" || hint !== "" });

  return (
    <Screen>
      <SettingHeaderComponent title={translateText("SECURITY_PHRASE")} onBack={goBack} />
      <EntryPage
        isComplete={!checkWordsLengthInString(phrase)}
        isBusy={isBusy}
        button="NEXT"
        onContinue={() => void save(() => savePhrase(phrase, hint))}
      >
        <h1>{translateText("PHRASE_SELECT")}</h1>
        <p className={styles.explanation}>{translateText("TWO_WORDS_MINIMUN")}</p>
        <div ref={useFocusedField()} className={styles.entry}>
          <PhraseField phrase={phrase} isBusy={isBusy} onChange={setPhrase} />
          <CommonTextInput
            className={setUpStyles.field}
            placeHolder="YOUR_PHRASE_HINT"
            value={hint}
            editable={!isBusy}
            callback={setHint}
          />
        </div>
      </EntryPage>
    </Screen>
  );
}

export function PrivatePhraseScreen({ params }: ScreenProps<"privatePhrase">) {
  // This test also narrows the union: only the true variant carries the properties that
  // PrivatePhrase needs.
  if (params.isForVerification) return <PrivatePhrase {...params} />;
  return (
    <BehindPin>
      <PhraseSetUp />
    </BehindPin>
  );
}
