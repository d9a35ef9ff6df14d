/*
 * Wraps the common text field for passwords: the text goes to the owner through `callback`, and
 * the only state held here is whether it is masked. A long absence is reported to the owner as an
 * emptied text.
 */
import { type ComponentProps, useState } from "react";
import { globalState } from "@/core/globalState";
import { type TextKey, translateText } from "@/core/texts";
import { IconButton } from "@/ui/kit/buttons/IconButton";
import { classNames } from "@/ui/kit/classNames";
import { TextField } from "@/ui/kit/fields/TextField";
import { useForgetting } from "./useForgetting";
import styles from "./widgets.module.css";

interface PasswordProps extends Omit<ComponentProps<"input">, "onChange"> {
  placeHolder: TextKey;
  /** Called with the whole text after every change. */
  callback: (text: string) => void;
  showPasswordIcon?: boolean;
}

export function PasswordTextInput({
  placeHolder,
  callback,
  showPasswordIcon,
  className,
  ...input
}: PasswordProps) {
  const [isHidden, setHidden] = useState(true);
  const name = translateText(placeHolder);
  // The function is new at each render while the subscription is made once; `useForgetting` wraps
  // it in an effect event, so the latest `callback` is the one called. An owner that passes
  // `value` must pass the empty text back.
  useForgetting(() => callback(""));
  return (
    <TextField
      type={isHidden ? "password" : "text"}
      label={name}
      maxLength={globalState.passwordInputLenght}
      autoCapitalize="off"
      autoCorrect="off"
      spellCheck={false}
      {...input}
      className={classNames(styles.password, className)}
      onChangeText={callback}
      trailing={
        showPasswordIcon && (
          <IconButton
            name={isHidden ? "eye-off" : "eye"}
            label={translateText(isHidden ? "SHOW_PASSWORD" : "HIDE_PASSWORD")}
            // The field keeps the focus, and with it the keyboard.
            onMouseDown={(event) => event.preventDefault()}
            onClick={() => setHidden(!isHidden)}
          />
        )
      }
    />
  );
}
