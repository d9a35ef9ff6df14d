/*
 * Asks for the name of a new account. The text and the busy state belong to the parent, and this
 * page only reports typing and the wish to go on.
 */
import { useEffect, useRef } from "react";
import { trim } from "@/core/helpers/text";
import { translateText } from "@/core/texts";
import { AppButton } from "@/ui/kit/buttons/AppButton";
import { TextField } from "@/ui/kit/fields/TextField";
import { ScrollArea } from "@/ui/kit/frame/Screen";
import { QuestionPicture } from "../widgets/QuestionPicture";
import { MAX_NAME_LENGTH } from "./nameRules";
import styles from "./register.module.css";

interface NamePageProps {
  name: string;
  isBusy: boolean;
  onChange: (name: string) => void;
  onNext: () => void;
}

/**
 * The button is disabled for a blank name, but the keyboard's own key calls onNext regardless, so
 * onNext has to check the name itself. While busy, the key does nothing and the field is read-only
 * instead of disabled, as a disabled field would lose the focus.
 */
export function NamePage({ name, isBusy, onChange, onNext }: NamePageProps) {
  const field = useRef<HTMLInputElement>(null);
  // `autoFocus` would scroll to a field that is still sliding in.
  useEffect(() => field.current?.focus({ preventScroll: true }), []);

  return (
    <ScrollArea className={styles.question} data-testid="registerNumber_ScrollView_1">
      <QuestionPicture picture="yourName" />
      <h1>{translateText("WHAT_SHOULD_WE_CALL_YOU")}</h1>
      <TextField
        ref={field}
        label={translateText("CHOOSE_A_USERNAME")}
        value={name}
        maxLength={MAX_NAME_LENGTH}
        readOnly={isBusy}
        autoCapitalize="words"
        autoComplete="name"
        autoCorrect="off"
        spellCheck={false}
        enterKeyHint="next"
        className={styles.name}
        data-testid="registerNumber_TextInput_1"
        onChangeText={onChange}
        onSubmitEditing={isBusy ? undefined : onNext}
      />
      <p data-testid="registerNumber_Text_2">{translateText("SCREEN_NAME_DESCRIPTION")}</p>
      <AppButton
        disabled={!trim(name)}
        showLoader={isBusy}
        className={styles.next}
        onClick={onNext}
      >
        {translateText("NEXT")}
      </AppButton>
    </ScrollArea>
  );
}
