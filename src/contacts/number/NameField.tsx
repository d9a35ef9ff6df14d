/*
 * A text field for a contact's name, with `LONGEST_NAME` as its limit; the caller's props are
 * spread last, so they replace any preset except the label, which the type leaves out.
 */
import type { ComponentProps } from "react";
import { translateText } from "@/core/texts";
import { TextField } from "@/ui/kit/fields/TextField";

const LONGEST_NAME = 30;

export function NameField(field: Omit<ComponentProps<typeof TextField>, "label">) {
  return (
    <TextField
      label={translateText("CONTACT_NAME")}
      maxLength={LONGEST_NAME}
      autoCapitalize="words"
      autoCorrect="off"
      spellCheck={false}
      enterKeyHint="done"
      {...field}
    />
  );
}
