import { useEffect, useRef } from "react";
import { type TextKey, translateText } from "@/core/texts";
import { TextField } from "@/ui/kit/fields/TextField";
import { latinDigits } from "@/wire/numbers";

const DEFAULT_MAX_LENGTH = 250;

interface CodeFieldProps {
  placeHolder: TextKey;
  /** Called with the whole text after every change. The field keeps its text itself. */
  callback: (text: string) => void;
  keyboardType?: "default" | "email-address";
  maxLength?: number;
  autoFocus?: boolean;
}

/** Pasted codes bring blanks along, and marks that nobody sees. */
const codeIn = (text: string) =>
  latinDigits(text).replace(/[\s\p{Default_Ignorable_Code_Point}]/gu, "");

/** One line for a mailed code, or for the address to mail one to. */
export function TwoFactorTextInput({
  placeHolder,
  callback,
  keyboardType = "default",
  maxLength = DEFAULT_MAX_LENGTH,
  autoFocus,
}: CodeFieldProps) {
  const field = useRef<HTMLInputElement>(null);
  // The attribute would scroll to a screen that is still sliding in.
  useEffect(() => {
    if (autoFocus) field.current?.focus({ preventScroll: true });
  }, [autoFocus]);

  const isEmail = keyboardType === "email-address";
  return (
    <TextField
      ref={field}
      label={translateText(placeHolder)}
      maxLength={maxLength}
      inputMode={isEmail ? "email" : "text"}
      autoComplete={isEmail ? "email" : "one-time-code"}
      autoCapitalize="none"
      autoCorrect="off"
      spellCheck={false}
      onChangeText={isEmail ? callback : (text) => callback(codeIn(text))}
    />
  );
}
