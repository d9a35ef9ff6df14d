import { CommonTextInput } from "../../widgets/CommonTextInput";

const LONGEST_PHRASE = 150;

interface FieldProps {
  phrase: string;
  isBusy: boolean;
  onChange(phrase: string): void;
}

/** For setting the phrase and for proving it: one that is cut in one of the two would never match again. */
export function PhraseField({ phrase, isBusy, onChange }: FieldProps) {
  return (
    <CommonTextInput
      placeHolder="ENTER_YOUR_SECURITY_PHRASE"
      value={phrase}
      maxLength={LONGEST_PHRASE}
      editable={!isBusy}
      autoCapitalize="none"
      callback={onChange}
    />
  );
}
