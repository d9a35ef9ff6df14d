/*
 * A text area for a recovery phrase with a running count of its words. The text belongs to the
 * parent, and every change, the wiping included, goes through onChange. The counter and the
 * completeness mark both rest on splitPhrase, so they agree with the check that pages use to
 * enable their button.
 */
import { useId } from "react";
import { useForgetting } from "@/account/widgets/useForgetting";
import { RECOVERY_PHRASE_LENGTH, splitPhrase } from "@/backup/keys/phrase";
import { translateText } from "@/core/texts";
import { TextArea } from "@/ui/kit/fields/TextArea";
import styles from "./phrase.module.css";

interface PhraseInputProps {
  value: string;
  onChange(text: string): void;
  editable: boolean;
}

/**
 * Counts words only: one too few or too many is false, but wrong words in the right number pass,
 * and the caller has to check them.
 */
export const isWholePhrase = (text: string) => splitPhrase(text).length === RECOVERY_PHRASE_LENGTH;

/** Takes the words as they were written down: on one line or many, in any case. */
export function PhraseInput({ value, onChange, editable }: PhraseInputProps) {
  const id = useId();
  // Wipes the typed words by reporting an empty text to the parent, as nothing is kept here.
  useForgetting(() => onChange(""));
  return (
    <div className={styles.input} data-testid="phraseInput_View_1">
      <label htmlFor={id}>{translateText("BACKUP_PHRASE_TYPE_LABEL")}</label>
      <output className="quon" data-complete={isWholePhrase(value) || undefined}>
        {splitPhrase(value).length}/{RECOVERY_PHRASE_LENGTH}
      </output>
      <TextArea
        id={id}
        data-testid="phraseInput_TextInput_1"
        data-complete={isWholePhrase(value) || undefined}
        placeholder={translateText("BACKUP_PHRASE_INPUT_HINT")}
        rows={5}
        value={value}
        disabled={!editable}
        autoCapitalize="none"
        autoCorrect="off"
        spellCheck={false}
        onChange={(event) => onChange(event.target.value)}
      />
    </div>
  );
}
