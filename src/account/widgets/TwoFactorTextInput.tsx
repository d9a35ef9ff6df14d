import { type ClipboardEvent, useEffect, useRef } from "react";
import { withoutUnseen } from "@/core/helpers/text";
import { type TextKey, translateText } from "@/core/texts";
import { TextField } from "@/ui/kit/fields/TextField";
import { isOutOfReach } from "@/ui/kit/layers/focus";
import { subscribeToLayers } from "@/ui/kit/layers/layerStack";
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
const codeIn = (text: string) => latinDigits(withoutUnseen(text)).replace(/\s/g, "");

/** Pasted by our own code: the browser would cut the text at the field's limit, blanks included. */
function pasteCode(event: ClipboardEvent<HTMLInputElement>): void {
  event.preventDefault();
  // In place of a code that was refused, which fills the field.
  event.currentTarget.select();
  document.execCommand("insertText", false, codeIn(event.clipboardData.getData("text")));
}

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
    if (!autoFocus) return;
    // Under the spinner of a sign-in it can't take the focus yet.
    function takeFocusOnce(): void {
      if (!field.current || isOutOfReach(field.current)) return;
      stop();
      field.current.focus({ preventScroll: true });
    }
    const stop = subscribeToLayers(() => setTimeout(takeFocusOnce));
    takeFocusOnce();
    return stop;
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
      onPaste={isEmail ? undefined : pasteCode}
      onChangeText={isEmail ? callback : (text) => callback(codeIn(text))}
    />
  );
}
